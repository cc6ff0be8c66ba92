/*
 * Ties cross-tabs, maps and OLAP grids to the proxy classes that serve them to clients, with one
 * table row for each kind.
 */
#include "automation/served/proxies.h"

#include "automation/grids/cross_tab_proxy.h"
#include "charts/maps/map_object.h"
#include "model/library.h"
#include "olap/grid/olap_grid_object.h"
#include "report/bands/section.h"
#include "served/IMapObject.h"
#include "served/IOlapGridObject.h"

namespace vr {
namespace {

// Clients reach only what these share with all objects, not their cubes, data and styles.
class RDMapObjectProxy : public Faces<RDMapObjectProxy, ObjectProxyOf<RDMapObject>, IMapObject> {
 public:
  using Faces::Faces;
};
class RDOlapGridObjectProxy
    : public Faces<RDOlapGridObjectProxy, ObjectProxyOf<RDOlapGridObject>, IOlapGridObject> {
 public:
  using Faces::Faces;
};

}  // namespace

// Each row joins a proxy class to the type object of the same kind, so the two must be changed
// together.
constexpr ProxyRow kGridRows[] = {proxyRow<RDCrossTabObjectProxy>(&typeCrossTabObject),
                                  proxyRow<RDMapObjectProxy>(&typeMapObject),
                                  proxyRow<RDOlapGridObjectProxy>(&typeOlapGridObject)};
// Only a view of kGridRows, whose length it takes over, so a new row needs no count.
const std::span<const ProxyRow> kGridProxies = kGridRows;

}  // namespace vr
