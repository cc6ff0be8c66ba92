#include "designer/database/environment/host_project.h"

#include "platform/com/dispatch.h"

namespace vr {
namespace {

HRESULT getHostValue(IDispatch* object, std::string_view name, uint16_t type, Variant& value) {
  if (!object) return S_FALSE;
  if (const HRESULT h = getProperty(object, name, value); failed(h)) return h;
  return value.changeType(type);
}

// Adds the objects of one of the designer's collections.
HRESULT addHostItems(IDispatch* designer, std::string_view collection, const std::string& environment,
                     std::vector<DataEnvironmentItem>& items) {
  ComPtr<IDispatch> list;
  if (const HRESULT h = DispatchGetObject(designer, collection, list); failed(h)) return h;
  std::vector<ComPtr<IDispatch>> objects;
  const HRESULT result = DispatchGetItems(list.get(), DISPATCH_PROPERTYGET, objects);
  for (ComPtr<IDispatch>& object : objects) items.push_back({std::move(object), environment});
  return result;
}

HRESULT addDataEnvironment(IDispatch* component, DataEnvironments& project) {
  ComPtr<IDispatch> designer;
  if (const HRESULT h = DispatchGetObject(component, "Designer", designer); failed(h)) return h;
  if (!designer) return E_FAIL;
  ComPtr<IUnknown> environment;
  if (const HRESULT h = designer->QueryInterface(kDataEnvironmentInterface, environment.outVoid()); failed(h))
    return h;
  std::string name;
  if (const HRESULT h = DispatchGetProperty(component, "Name", name); failed(h)) return h;
  project.environments.push_back({designer, name});
  if (const HRESULT h = addHostItems(designer.get(), "DECommands", name, project.commands); failed(h))
    return h;
  return addHostItems(designer.get(), "DEConnections", name, project.connections);
}

}  // namespace

HRESULT DispatchGetProperty(IDispatch* object, std::string_view name, std::string& text) {
  Variant value;
  const HRESULT result = getHostValue(object, name, VT_BSTR, value);
  if (result == S_OK) text = value.text();
  return result;
}

HRESULT DispatchGetObject(IDispatch* object, std::string_view name, ComPtr<IDispatch>& found) {
  Variant value;
  const HRESULT result = getHostValue(object, name, VT_DISPATCH, value);
  if (result == S_OK) found = ComPtr<IDispatch>(value.pdispVal);
  return result;
}

HRESULT DispatchGetLong(IDispatch* object, std::string_view name, int32_t& number) {
  Variant value;
  const HRESULT result = getHostValue(object, name, VT_I4, value);
  if (result == S_OK) number = value.lVal;
  return result;
}

HRESULT DispatchGetItems(IDispatch* collection, uint16_t invokeFlags, std::vector<ComPtr<IDispatch>>& items) {
  int32_t count = 0;
  if (const HRESULT h = DispatchGetLong(collection, "Count", count); h != S_OK) return h;
  for (int32_t i = 1; i <= count; ++i) {
    Variant item;
    if (const HRESULT h = callMember(collection, "Item", invokeFlags, {i}, &item); failed(h)) return h;
    if (const HRESULT h = item.changeType(VT_DISPATCH); failed(h)) return h;
    items.emplace_back(item.pdispVal);
  }
  return S_OK;
}

HRESULT EnumDataEnvironmentCommands(IDispatch* components, DataEnvironments& project) {
  std::vector<ComPtr<IDispatch>> all;
  const HRESULT result = DispatchGetItems(components, DISPATCH_METHOD, all);
  for (const ComPtr<IDispatch>& component : all) {
    std::string designerId;
    if (const HRESULT h = DispatchGetProperty(component.get(), "DesignerID", designerId); failed(h)) return h;
    if (designerId != kDataEnvironmentDesigner) continue;
    if (const HRESULT h = addDataEnvironment(component.get(), project); failed(h)) return h;
  }
  return result;
}

HRESULT GetDataEnvironmentConnection(const DataEnvironmentItem& command,
                                     const std::vector<DataEnvironmentItem>& connections,
                                     DataEnvironmentConnection& found) {
  std::string wanted;
  if (const HRESULT h = DispatchGetProperty(command.object.get(), "ConnectionName", wanted); failed(h))
    return h;
  for (const DataEnvironmentItem& connection : connections) {
    if (connection.environment != command.environment) continue;
    std::string name;
    if (const HRESULT h = DispatchGetProperty(connection.object.get(), "Name", name); failed(h)) return h;
    if (name != wanted) continue;
    found.object = connection.object;
    return DispatchGetProperty(connection.object.get(), "ConnectionSource", found.text);
  }
  return S_OK;
}

}  // namespace vr
