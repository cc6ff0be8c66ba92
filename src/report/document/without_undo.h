// The questions before something that cannot be undone. Their default answer is No.
#pragma once

namespace vr {

class QMDoc;

bool ConfirmsWithoutUndo();
// The same before something that also ends the undo of all that came before. Nobody is asked who has nothing
// to lose.
bool MayEmptyHistory(const QMDoc&);

}  // namespace vr
