#include "automation/served/proxies.h"

#include "automation/objects/drawing_proxies.h"
#include "automation/objects/field_object_proxy.h"
#include "automation/objects/subreport_object_proxy.h"
#include "automation/objects/text_object_proxy.h"
#include "model/library.h"
#include "report/bands/section.h"
#include "report/document/report_document.h"

namespace vr {

constexpr ProxyRow kObjectRows[] = {
    proxyRow<RDFieldObjectProxy>(&typeFieldObject), proxyRow<RDTextObjectProxy>(&typeTextObject),
    proxyRow<RDLineObjectProxy>(&typeLineObject), proxyRow<RDBoxObjectProxy>(&typeBoxObject),
    proxyRow<RDSubreportObjectProxy>(&typeSubreportObject)};
const std::span<const ProxyRow> kObjectProxies = kObjectRows;

}  // namespace vr
