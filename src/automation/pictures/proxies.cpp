/*
 * Gives the proxies of OLE objects and of picture fields their rows, each with its library type,
 * as the span `kPictureProxies`.
 */
#include "automation/served/proxies.h"

#include "automation/pictures/picture_proxies.h"
#include "model/library.h"
#include "report/bands/section.h"
#include "report/fields/field_definition.h"

namespace vr {

constexpr ProxyRow kPictureRows[] = {proxyRow<RDOleObjectProxy>(&typeOleObject),
                                     proxyRow<RDBlobFieldObjectProxy>(&typeBlobFieldObject)};
const std::span<const ProxyRow> kPictureProxies = kPictureRows;

}  // namespace vr
