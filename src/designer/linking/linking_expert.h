// "Visual Linking Expert": the user links the tables of a report in a diagram. The report expert has the same
// as a page, makeExpertLinksPage.
#pragma once
#include "framework/base/error.h"

namespace vr {

class CWnd;
class RDReportDefinition;

// error::userCancelled: the report has its former links. Tables that were added, and indexes that were
// attached or deleted, stay so.
ErrorCode RunVisualLinkingExpert(CWnd* parent, RDReportDefinition&);

}  // namespace vr
