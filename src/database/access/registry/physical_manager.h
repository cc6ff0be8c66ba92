// The database layer as the engine sees it. The layer starts with its first use. Every failure answers
// error::physicalDatabaseNotFound, with the layer's own code as the cause.
#pragma once
#include "database/access/registry/log_on.h"
#include "platform/system/thread.h"

namespace vr::DBPhysicalManager {

// Logs on as DBLogOnServerByName does, but never prompts.
ErrorCode LogOnServer(DBClientLogOn, DBSessionHandle&);
ErrorCode LogOffServer(std::string_view driverName, const DBLogOnTexts&);

// For a thread that has ended its database work: its sessions are logged off, the tables that used them
// forget them, and the drivers are told. What a thread leaves behind when it ends is cleared up later
// (ended_threads.h). Also: DBLayerThreadEnd.
ErrorCode ThreadEnd(uint32_t threadId = currentThreadId());
// When the engine stops: all sessions end and all drivers are unloaded. Reports that are still open keep
// their tables, and the next use starts the layer again. Also: DBLayerTerm.
ErrorCode Stop();

}  // namespace vr::DBPhysicalManager
