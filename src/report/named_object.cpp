/*
 * Keeps the names of report parts apart from the report's own members and stores each name with
 * its dispatch id.
 */
#include "report/named_object.h"

#include "framework/objects/record_stream.h"
#include "model/IReport.h"
#include "platform/base/text.h"

namespace vr {

// Refuses the names of a report's own properties. The document knows which names other objects have.
bool RDNamedObjectWithProxy::SetName(std::string_view name) {
  const std::u16string wide = toUtf16(name);
  const char16_t* names[] = {wide.c_str()};
  int32_t id = 0;
  // Without a document the check is skipped. A refused name never reaches the base class, so the
  // old one stays.
  const bool isOfReport = GetDocument() && succeeded(idsOfNames(IReport::type, names, 1, &id));
  return !isOfReport && QMNamedObjectWithProxy::SetName(name);
}

ErrorCode RDNamedObjectWithProxy::SaveTSLV(QMTSLVStream& stream) {
  if (auto e = stream.WriteStringOrNull(GetStoredName().empty() ? nullptr : &GetStoredName())) return e;
  return stream.WriteLong(dispatchId);
}

ErrorCode RDNamedObjectWithProxy::LoadTSLV(QMTSLVStream& stream) {
  std::string name;
  // The order must match SaveTSLV. The name is registered only once both reads have succeeded.
  if (auto e = stream.ReadString(name)) return e;
  if (auto e = stream.ReadLong(dispatchId)) return e;
  TakeName(std::move(name), stream.document ? stream.document : GetDocument());
  return 0;
}

}  // namespace vr
