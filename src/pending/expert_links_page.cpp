// The report expert's page of links.
#include "designer/experts/expert_pages.h"

namespace vr {

VWizardPageDialog* makeExpertLinksPage(CWnd*, ReportExpertInfo&) {
  static_cast<void>(QMSetError(error::notImplemented));
  return nullptr;
}

}  // namespace vr
