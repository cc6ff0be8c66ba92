/*
 * Turns an engine object into its automation proxy by trying the row tables in turn, with a
 * fallback for report objects and an error for the rest.
 */
#include "automation/served/proxies.h"

#include "automation/objects/report_object_proxy.h"
#include "report/bands/section.h"
#include "report/needs/automation.h"
#include "report/objects/report_object.h"

namespace vr {

Kept<QMProxy> createAutomationProxy(QMObjectWithProxy& object) {
  auto* shown = dynamic_cast<RDReportObject*>(&object);
  // Null for other objects too, which then match the rows without a coclass, and there their class
  // decides.
  const Type* coclass = shown ? shown->kind().coclass : nullptr;
  for (auto& rows :
       {kReportProxies, kFieldProxies, kParameterProxies, kDatabaseProxies, kStructureProxies, kObjectProxies,
        kPictureProxies, kSubreportProxies, kGridProxies, kChartProxies, kAlertProxies})
    for (const ProxyRow& row : rows)
      if (row.coclass == coclass)
        if (Kept<QMProxy> proxy = row.make(object)) return proxy;
  if (shown) return makeKept<PlainObjectProxy>(*shown);
  static_cast<void>(QMSetError(error::notImplemented));
  return nullptr;
}

}  // namespace vr
