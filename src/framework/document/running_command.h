// Commands take several steps, and others hear of each. What has yet to follow counts on what is there.
#pragma once
#include "framework/base/error.h"

namespace vr {

class QMCommand;
class QMDoc;

// Whether the caller is served while a command of this document's tree is done, undone or redone.
bool isCommandRunning(const QMDoc&);
// Does a command that no history keeps, as a part of another change.
ErrorCode doWithoutHistory(QMCommand&&);

}  // namespace vr
