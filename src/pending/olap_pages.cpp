// Pages of the OLAP expert.
#include "designer/olap/expert/expert_page.h"

namespace vr {

// Null is the only sign of failure in the return value, since the error code is dropped. The
// caller must test for it before it adds the page; the expert's data is left unchanged.
VWizardPageDialog* makeOlapSlicePage(CWnd*, OLAPGridExpertData&) {
  static_cast<void>(QMSetError(error::notImplemented));
  return nullptr;
}

VWizardPageDialog* makeOlapCustomizeStylePage(CWnd*, OLAPGridExpertData&) {
  static_cast<void>(QMSetError(error::notImplemented));
  return nullptr;
}

VWizardPageDialog* makeOlapLabelsPage(CWnd*, OLAPGridExpertData&) {
  static_cast<void>(QMSetError(error::notImplemented));
  return nullptr;
}

}  // namespace vr
