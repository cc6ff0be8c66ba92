#include "automation/application/module_app.h"

#include "automation/application/engine_stop.h"
#include "framework/app/resource_library.h"
#include "framework/base/error.h"
#include "model/library.h"
#include "mxlib/system/delay_load.h"
#include "text_ids.h"

namespace vr {

ReportModuleApp* GetReportModuleApp() {
  static ReportModuleApp* const started = [] {
    auto app = std::make_unique<ReportModuleApp>();
    return app->InitInstance() ? app.release() : nullptr;  // clients may let go while the process ends
  }();
  return started;
}

bool ReportModuleApp::InitInstance() {
  InstallDelayLoadFailureHook();
  constexpr uint32_t kResourceVersion = 0x08000000;  // Translations of another version are not used.
  const std::optional<std::string> maker = LoadString(textId::companyName),
                                   title = LoadString(textId::designerComponent);
  if (!maker || !title) return false;
  registryKey = *maker;
  profileName = applicationName = *title;
  // Without a translation the texts stay English, as they have just been read.
  constexpr std::string_view kTexts = "vrdsgnrt_res_";
  if (HasTranslation(kTexts) && LoadResourceLibrary(kTexts, kResourceVersion)) QMClearError();
  SetThreadSafe(true);  // Clients may run reports in several threads.
  return QMModuleApp::InitInstance();
}

const TypeLibrary* ReportModuleApp::GetTypeLib() const {
  return &modelLibrary;
}

void ReportModuleApp::RegisterApplication() {
  const std::lock_guard lock(counting_);
  ++applications_;
}

void ReportModuleApp::UnregisterApplication() {
  const std::lock_guard lock(counting_);
  if (!--applications_) StopEngine();
}

}  // namespace vr
