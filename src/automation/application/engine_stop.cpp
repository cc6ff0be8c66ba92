#include "automation/application/engine_stop.h"

#include "automation/needs/designer.h"
#include "charts/interface/chart_bridge_api.h"
#include "database/access/registry/physical_manager.h"
#include "formula/ufl/libraries.h"
#include "framework/app/server_thread.h"
#include "framework/draw/shared_gdi.h"
#include "framework/objects/automation_error.h"
#include "framework/options/options_store.h"
#include "olap/cubes/database_manager.h"
#include "output/export/library_manager.h"
#include "platform/ole/ole.h"
#include "report/formats/default_formats.h"
#include "report/text/editor/engine_binding.h"

namespace vr {

void StopEngine() {
  // What ends with the engine, in this order: each step may still use what the later ones end.
  constexpr void (*kSteps[])() = {
      ReleaseDataExplorerSession,
      [] { QMThrowError(DBPhysicalManager::Stop()); },
      OLAPDatabaseManager::ReleaseInterfaces,
      FLUserFunctionLibraries::UnloadAll,
      ExportDllManager::UnloadAll,
      chartBridge::UnloadChartDialogs,
      chartBridge::UnloadChartEngine,
      ShutdownEngine,
      DisableDLLServerThread,
      FreeSharedGdiResources,
      SaveOptions,
      FreeOptions,
      RDDefaultFieldFormats::SaveIfCreated,
      RDDefaultFieldFormats::ReleaseInstance,
      COleDataSource::FlushClipboard,  // What was copied stays for others.
  };
  const AutomationCall errors;  // leaves the thread's current error as it is
  for (auto step : kSteps) static_cast<void>(guarded([&] { step(); }));
}

}  // namespace vr
