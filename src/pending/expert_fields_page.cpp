// The report expert's page of fields.
#include "designer/experts/expert_pages.h"

namespace vr {

VWizardPageDialog* makeExpertFieldsPage(CWnd*, ReportExpertInfo&) {
  static_cast<void>(QMSetError(error::notImplemented));
  return nullptr;
}

}  // namespace vr
