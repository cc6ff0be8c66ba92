// Copied objects. One object is on the clipboard as the report puts it there. Several are there for designers
// alone, with their places to each other, and are pasted one by one: so undo takes back one at a time.
#pragma once

class Surface;

void copySelection(Surface&);  // Throws a Failure that names the object which cannot be copied.
bool canPaste();
// Pastes where the last click was, and on the paper if there is room. What is pasted becomes the selection.
void pasteObjects(Surface&);
