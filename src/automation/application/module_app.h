// The library as a whole. It starts when somebody first asks for one of its classes, and stays until the
// process ends. Its engine works for as long as there is an application: it starts by itself when it is used,
// stops with the last application, and can start again.
#pragma once
#include <mutex>

#include "framework/app/module_app.h"

namespace vr {

class ReportModuleApp : public QMModuleApp {
 public:
  bool InitInstance() override;
  const TypeLibrary* GetTypeLib() const override;

  void RegisterApplication();
  void UnregisterApplication();

 private:
  std::mutex counting_;  // also held while the engine stops
  uint32_t applications_ = 0;
};

// Starts the library if need be. Null when it cannot work, as without its texts.
ReportModuleApp* GetReportModuleApp();

}  // namespace vr
