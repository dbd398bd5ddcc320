/** Explains the format of a serialized `AICallTree` to the service. */
export const CALL_TREE_FORMAT = `The call tree has a root task and its children. Each call frame is written in these lines, of which some may be missing:

Node: $id – $name
Selected: true
dur: $duration
self: $self
URL #: $url_number
Children:
  * $child.id – $child.name

Their meaning:
- name: a short name of the call frame, such as a function name or "Evaluate script"
- id: the number of the call frame, by which its parent refers to it
- Selected: only on the call frame that the user has selected
- url_number: the number of the frame's URL in the list "All URLs"
- duration: how long the frame ran, its children included, in milliseconds
- self: how long it ran without its children, in milliseconds; 0 when missing
- Children: the call frames that it called`;
