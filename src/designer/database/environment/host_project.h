// The data environments of a host's project, asked by the names of their properties. They hold connections,
// and commands that the host runs over them.
#pragma once
#include <string>
#include <vector>

#include "platform/com/variant.h"

namespace vr {

// ---- Asking an object. Without one these answer S_FALSE, and fill nothing.

HRESULT DispatchGetProperty(IDispatch*, std::string_view name, std::string&);
HRESULT DispatchGetObject(IDispatch*, std::string_view name, ComPtr<IDispatch>&);
HRESULT DispatchGetLong(IDispatch*, std::string_view name, int32_t&);
// The items of a collection, in their order. They are asked for as a method or as a property.
HRESULT DispatchGetItems(IDispatch* collection, uint16_t invokeFlags, std::vector<ComPtr<IDispatch>>&);

// ---- The project

// A data environment, a command or a connection, and the name of the data environment that it belongs to.
struct DataEnvironmentItem {
  ComPtr<IDispatch> object;
  std::string environment;
};
struct DataEnvironments {
  std::vector<DataEnvironmentItem> environments, commands, connections;
};
// Adds the data environments of the project, which is the collection of its components. The first failure
// ends it.
HRESULT EnumDataEnvironmentCommands(IDispatch* components, DataEnvironments&);

struct DataEnvironmentConnection {
  ComPtr<IDispatch> object;  // null when the command's connection is not in the list
  std::string text;
};
HRESULT GetDataEnvironmentConnection(const DataEnvironmentItem& command,
                                     const std::vector<DataEnvironmentItem>& connections,
                                     DataEnvironmentConnection&);

// What the host's designer for data environments answers to QueryInterface.
inline constexpr GUID kDataEnvironmentInterface{"B257B8C1-84F6-11D0-B3B0-00A0C9055D8E"};
// The "DesignerID" of that designer's component.
inline constexpr char kDataEnvironmentDesigner[] = "DEDesigner.DataEnvironment";

}  // namespace vr
