// Lets tests see what happens without a library of our own.
#pragma once

namespace vr {

// With false, libraries are taken only from the folders that the machine's owner lists.
void useOwnLibraries(bool);

}  // namespace vr
