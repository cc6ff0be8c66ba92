// Which proxy an engine object gets. Each folder has its own rows, in its file proxies.cpp:
//
//   constexpr ProxyRow kRows[] = {proxyRow<RDSortFieldProxy>(),
//                                 proxyRow<FieldObjectProxy>(&typeFieldObject)};
//   const std::span<const ProxyRow> kReportProxies = kRows;
//
// A report object is found by the coclass of its kind (ObjectKind::coclass), everything else by its class:
// the first row that fits.
#pragma once
#include "framework/objects/proxy.h"

namespace vr {

struct Type;

struct ProxyRow {
  const Type* coclass;                        // null for what is no report object
  Kept<QMProxy> (*make)(QMObjectWithProxy&);  // Answers null for an object of another class.
};

template <class Proxy>
constexpr ProxyRow proxyRow(const Type* coclass = nullptr) {
  return {coclass, [](QMObjectWithProxy& object) -> Kept<QMProxy> {
            auto* engine = dynamic_cast<typename Proxy::Engine*>(&object);
            return engine ? makeKept<Proxy>(*engine) : nullptr;
          }};
}

extern const std::span<const ProxyRow> kReportProxies, kFieldProxies, kParameterProxies, kDatabaseProxies,
    kStructureProxies, kObjectProxies, kPictureProxies, kSubreportProxies, kGridProxies, kChartProxies,
    kAlertProxies;

}  // namespace vr
