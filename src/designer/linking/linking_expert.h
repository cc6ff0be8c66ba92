// "Visual Linking Expert": the user links the tables of a report in a diagram. The report expert has the same
// as a page, makeExpertLinksPage.
#pragma once
#include "framework/base/error.h"

namespace vr {

class CWnd;
class RDReportDefinition;

// error::userCancelled: the report has its former links, and its tables their places in the diagram. Tables
// that were added, and indexes that were attached or deleted, stay so. When the links have changed, the saved
// data are gone: they are the records that the former links have found.
ErrorCode RunVisualLinkingExpert(CWnd* parent, RDReportDefinition&, bool* linksChanged = nullptr);

}  // namespace vr
