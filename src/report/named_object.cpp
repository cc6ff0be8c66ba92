#include "report/named_object.h"

#include "framework/objects/record_stream.h"
#include "report/document/report_document.h"

namespace vr {

bool RDNamedObjectWithProxy::SetName(std::string_view name) {
  auto* report = dynamic_cast<RDReportDocument*>(GetDocument());
  int32_t id = -1;
  const HRESULT found = report ? report->GetDispatchIdOfName(name, id) : DISP_E_UNKNOWNNAME;
  if (found == DISP_E_UNKNOWNNAME) return QMNamedObjectWithProxy::SetName(name);
  return succeeded(found) && id == dispatchId;
}

ErrorCode RDNamedObjectWithProxy::SaveTSLV(QMTSLVStream& stream) {
  if (auto e = stream.WriteStringOrNull(GetStoredName().empty() ? nullptr : &GetStoredName())) return e;
  return stream.WriteLong(dispatchId);
}

ErrorCode RDNamedObjectWithProxy::LoadTSLV(QMTSLVStream& stream) {
  std::string name;
  if (auto e = stream.ReadString(name)) return e;
  if (auto e = stream.ReadLong(dispatchId)) return e;
  TakeName(std::move(name), stream.document ? stream.document : GetDocument());
  return 0;
}

}  // namespace vr
