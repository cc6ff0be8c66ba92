// Pages of the report expert.
#include "designer/experts/expert_pages.h"

namespace vr {

// A pointer cannot carry the error code, so it is dropped with a cast and null tells the caller
// that there is no page. The settings of the expert stay as they were, here and in the pages
// below.
VWizardPageDialog* makeExpertLabelPage(CWnd*, ReportExpertInfo&) {
  static_cast<void>(QMSetError(error::notImplemented));
  return nullptr;
}

VWizardPageDialog* makeExpertStylePage(CWnd*, ReportExpertInfo&) {
  static_cast<void>(QMSetError(error::notImplemented));
  return nullptr;
}

VWizardPageDialog* makeExpertFormLetterPage(CWnd*, ReportExpertInfo&) {
  static_cast<void>(QMSetError(error::notImplemented));
  return nullptr;
}

VWizardPageDialog* makeExpertFormPage(CWnd*, ReportExpertInfo&) {
  static_cast<void>(QMSetError(error::notImplemented));
  return nullptr;
}

}  // namespace vr
