// Folders that go with their program. Whoever makes one holds a lock on it while he lives, also from another
// container; what a killed program has left goes when a later one makes a folder there. Any thread may call.
#pragma once
#include <string>

namespace vr {

// Only this user can enter it. Its path has six more characters than `start`. Throws CFileException.
std::string makeHeldFolder(const std::string& start);
void removeHeldFolder(const std::string& path);    // with all that is in it; not one that was given away
void giveHeldFolderAway(const std::string& path);  // to other programs: the system clears it some day

}  // namespace vr
