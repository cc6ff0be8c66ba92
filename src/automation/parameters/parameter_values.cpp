#include "automation/parameters/parameter_values.h"

#include "automation/exports.h"

namespace vr {

HRESULT createParameterValue(const GUID& iid, void** out) {
  return createObject<CMParameterValue>(iid, out);
}
HRESULT createParameterValues(const GUID& iid, void** out) {
  return createObject<CMParameterValues>(iid, out);
}
HRESULT createParameterValueInfo(const GUID& iid, void** out) {
  return createObject<CMParameterValueInfo>(iid, out);
}
HRESULT createParameterValueInfos(const GUID& iid, void** out) {
  return createObject<CMParameterValueInfos>(iid, out);
}

}  // namespace vr
