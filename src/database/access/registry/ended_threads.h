// Threads that end without a word to the database layer. A thread may end while another one uses the engine.
// As the engine mostly takes no locks (framework/app/lock.h), the first must not touch its lists then. So its
// end is only noted, and the next thread that asks for a driver clears up after it.
#pragma once

namespace vr {

// Called by a thread that uses a driver, so that its end will be noted.
void DBNoteThreadEnd();
// Does for the ended threads what DBPhysicalManager::ThreadEnd does. The current error stays.
void DBClearUpAfterThreads();

}  // namespace vr
