/*
 * Creates the four kinds of value objects for clients, and turns the collections that a client has
 * filled into plain lists. GivenParameters reads the infos through their interfaces only, and uses
 * elementsOf for both levels, the infos and the values of each.
 */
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

template <class Element, class List>
static std::vector<ComPtr<Element>> elementsOf(List& list) {
  std::vector<ComPtr<Element>> elements;
  int32_t count = 0;
  if (failed(list.get_Count(&count))) return elements;
  // A position that fails or gives null is skipped without ending the loop, so three positions
  // with a bad second one give two elements.
  for (int32_t i = 0; i < count; ++i)
    if (ComPtr<Element> element; !failed(list.get_Item(i, element.out())) && element)
      elements.push_back(std::move(element));
  return elements;
}

std::vector<GivenParameter> GivenParameters(IParameterValueInfos& infos) {
  std::vector<GivenParameter> all;
  for (const auto& info : elementsOf<IParameterValueInfo>(infos)) {
    Bstr name;
    static_cast<void>(info->get_parameterName(name.out()));
    // `given` refers into `all`, so it must be filled before the next emplace_back, which may move
    // the entries.
    GivenParameter& given = all.emplace_back(GivenParameter{name.text(), {}});
    ComPtr<IParameterValues> values;
    if (!failed(info->get_ParameterValues(values.out())) && values)
      given.values = elementsOf<IParameterValue>(*values);
  }
  return all;
}

}  // namespace vr
