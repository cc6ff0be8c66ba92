// The sections of a new report for which its expert takes a text or a picture.
#pragma once
#include "designer/experts/report_expert_info.h"

namespace vr {

class CComboBox;

// Lists the contents of sections, the first one selected. The answer has one element for each row.
std::vector<ExpertSectionContent*> ListSectionContents(CComboBox&, ReportExpertInfo&);

// Asks for a picture file. False, with the picture as it was: the user cancelled, or was told that it is
// none.
bool AskForPicture(CWnd* parent, Block& picture);

}  // namespace vr
