/** A trace that lacks what the simulation needs. */
export class SimulationError extends Error {}
