// "Visual Linking Expert": the user links the tables of a report in a diagram.
#pragma once
#include "framework/base/error.h"

namespace vr {

class CWnd;
class RDReportDefinition;
class VWizardPageDialog;

// error::userCancelled: the report has its former links. Tables that were added, and indexes that were
// attached or deleted, stay so.
ErrorCode RunVisualLinkingExpert(CWnd* parent, RDReportDefinition&);

// The same as a page of the report expert. UpdateData(true) writes the links, and answers false when that
// fails; the user has been told then. Made with new, and goes with its window.
VWizardPageDialog* CreateLinksPage(CWnd* expert, RDReportDefinition&);

}  // namespace vr
