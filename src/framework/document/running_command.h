// Commands take several steps, and others hear of each. What has yet to follow counts on what is there.
#pragma once

namespace vr {

class QMDoc;

// Whether the caller is served while a command of this document's tree is done, undone or redone.
bool isCommandRunning(const QMDoc&);

}  // namespace vr
