/**
 * Offers `shout`, which returns a text in capitals.
 */
const shout = text => text.toUpperCase();
