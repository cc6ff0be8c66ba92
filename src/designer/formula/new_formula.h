// Makes a named formula of a report.
#pragma once

namespace vr {

class CWnd;
class RDFieldManager;

// Asks for its name and opens the editor. False: the user has cancelled one of the two, or was told what is
// wrong.
bool MakeNamedFormula(CWnd* parent, RDFieldManager&);

}  // namespace vr
