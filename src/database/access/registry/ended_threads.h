// Threads that end without a word to the database layer. One may end while another uses the engine, which
// takes no locks then. So its end is only noted, and the next thread that asks for a driver clears up after
// it.
#pragma once

namespace vr {

// Called by a thread that uses a driver, so that its end will be noted.
void DBNoteThreadEnd();
// Does for the ended threads what DBPhysicalManager::ThreadEnd does. The current error stays.
void DBClearUpAfterThreads();

}  // namespace vr
