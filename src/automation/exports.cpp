/*
 * Serves a COM host's requests for classes and for registration from one table, so a class added
 * to kClasses can be created, registered and unregistered without further code here. Creation
 * hands the table to the class factory once and then looks classes up there. Registration walks
 * the table directly and finishes with the type library, so it does not depend on an earlier
 * creation.
 */
#include "automation/exports.h"

#include "automation/application/application.h"
#include "automation/application/module_app.h"
#include "framework/app/registration.h"
#include "framework/objects/automation_error.h"
#include "model/library.h"
#include "platform/com/class_factory.h"
#include "report/document/report_document.h"

namespace vr {
namespace {

// clang-format off
// Clients also write "VantrelZidavaDuvirez": letter case does not count.
constexpr ClassEntry kClasses[] = {
    {"VantrelZidavaDuvIrez.Report.8.5", {"846B7490-93DE-11D4-8C9F-00A0C9B7E1C1"}, createObject<RDReportDocument>},
    {"VantrelZidavaDuvIrez.Application.8.5", {"846B74B8-93DE-11D4-8C9F-00A0C9B7E1C1"}, createObject<CMApplication>},
    {"VantrelZidavaDuvIrez.ParameterValue.8.5", {"846B74C6-93DE-11D4-8C9F-00A0C9B7E1C1"}, createParameterValue},
    {"VantrelZidavaDuvIrez.ParameterValues.8.5", {"846B74C7-93DE-11D4-8C9F-00A0C9B7E1C1"}, createParameterValues},
    {"VantrelZidavaDuvIrez.ParameterValueInfo.8.5", {"846B74C8-93DE-11D4-8C9F-00A0C9B7E1C1"}, createParameterValueInfo},
    {"VantrelZidavaDuvIrez.ParameterValueInfos.8.5", {"846B74C9-93DE-11D4-8C9F-00A0C9B7E1C1"}, createParameterValueInfos},
    {"VantrelZidavaDuvIrez.ProjectFolder.8.5", {"EB940FA9-3BC9-52ED-B509-6E83EA84B463"}, createProjectFolder},
};
// clang-format on

template <class ForClass>
HRESULT forAll(ForClass forClass, ErrorCode (*forTypes)(const TypeLibrary&)) {
  ErrorCode first;
  auto note = [&](ErrorCode e) {
    // Keeps the earliest failure: if the second class and the type library both fail, the caller
    // gets the second class's status.
    if (!first) first = e;
  };
  for (auto& c : kClasses) note(forClass(c));
  note(forTypes(modelLibrary));
  return first ? automationStatus(first) : S_OK;
}

}  // namespace

HRESULT DllGetClassObject(const GUID& clsid, const GUID& iid, void** out) try {
  // Runs on the first request only, and its answer stays: without a module app, later calls get
  // E_FAIL too. An exception leaves the static unset, so after E_OUTOFMEMORY the next call tries
  // again.
  static const bool known = [] {
    if (!GetReportModuleApp()) return false;
    registerClasses(kClasses);
    return true;
  }();
  return known ? getClassObject(clsid, iid, out) : E_FAIL;
} catch (const std::bad_alloc&) {
  return E_OUTOFMEMORY;
}

HRESULT DllCanUnloadNow() {
  return canUnloadNow();
}

HRESULT DllRegisterServer() {
  return forAll([](auto& c) { return RegisterProgID(c.name, c.clsid, modelLibrary.id); }, RegisterTypeLib);
}

HRESULT DllUnregisterServer() {
  return forAll([](auto& c) { return UnregisterProgID(c.name, c.clsid); }, UnregisterTypeLib);
}

}  // namespace vr
