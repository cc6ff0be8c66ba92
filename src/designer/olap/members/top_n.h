// How many members of a cube's dimension a report shows: those with the highest values, and those with the
// lowest. One dimension has such numbers, which lie in the report's database definition.
#pragma once
#include "designer/experts/expert_pages.h"

namespace vr {

class RDReportDocument;

using OlapTopNSetting = ReportExpertInfo::OlapTopN;  // first: the highest; second: the lowest

// The setting of the first of these fields that has one; without a field there is none.
OlapTopNSetting ReadTopN(std::span<const FieldReference> fields);
// Takes the top N from the field that had it, and gives it to the field that is to have it.
ErrorCode WriteTopN(const OlapTopNSetting& before, const OlapTopNSetting& now);

// Asks for the numbers of a report that exists, for a dimension in its details. A change discards the saved
// data, and can be undone. False: the user cancelled, or changed nothing.
bool RunTopNDialog(CWnd* parent, RDReportDocument&);
// The choice of the top N as a page of the report expert, for a dimension among its fields. As all such pages
// (expert_pages.h), it lives while its tab is shown.
VWizardPageDialog* makeExpertTopNPage(CWnd* expert, ReportExpertInfo&);

}  // namespace vr
