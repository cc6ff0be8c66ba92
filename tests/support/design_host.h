// Objects of a test's report as a design host has them.
#pragma once
#include "framework/objects/proxy.h"
#include "platform/com/safe_array.h"
#include "platform/com/variant.h"
#include "support/test_report.h"

namespace vr {

template <class I>
ComPtr<I> designed(QMObjectWithProxy& object) {
  ComPtr<I> face;
  REQUIRE(object.QueryInterface(I::iid, face.outVoid()) == S_OK);
  return face;
}
template <class I>
ComPtr<I> designed(RDReportDocument& report) {
  ComPtr<I> face;
  REQUIRE(report.ExternalQueryInterface(I::iid, face.outVoid()) == S_OK);
  return face;
}

// A selection, as members on several objects take it.
inline Variant selected(const std::vector<QMObjectWithProxy*>& objects) {
  const SAFEARRAYBOUND bound{uint32_t(objects.size()), 0};
  Variant list;
  list.parray = SafeArrayCreate(VT_DISPATCH, 1, &bound);
  list.vt = VT_ARRAY | VT_DISPATCH;
  for (int32_t i = 0; QMObjectWithProxy * object : objects) {
    REQUIRE(SafeArrayPutElement(list.parray, &i, object->GetIDispatch(false)) == S_OK);
    ++i;
  }
  return list;
}

}  // namespace vr
