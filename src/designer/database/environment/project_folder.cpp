/*
 * Builds from the form files of a folder the same kind of object tree that a host's own project
 * answers with. OpenProjectFolder first reads the files into records and then makes the objects
 * from the inside out: fields before their command, commands and connections before the designer,
 * and the designer before the environment that holds it. Each level is a host object or a
 * collection that is asked by property names.
 */
#include "designer/database/environment/project_folder.h"

#include <algorithm>

#include "designer/database/environment/command_text.h"
#include "designer/database/environment/host_object.h"
#include "designer/database/environment/host_project.h"
#include "framework/base/path.h"
#include "platform/system/file.h"

namespace vr {
namespace {

template <class Values, class Make>
ComPtr<IDispatch> hostCollection(const Values& values, const Make& make) {
  std::vector<ComPtr<IDispatch>> items;
  for (const auto& value : values) items.push_back(make(value));
  return MakeHostCollection(std::move(items));
}

// A command that names no connection uses the first one.
std::string connectionOf(const DataEnvironmentRecord& environment, const DeCommand& command) {
  // The name is kept when a connection has it, and also when there are no connections, so front()
  // is not asked of an empty list. With connections A and B, a command that names C gets A, and
  // one that names B keeps B.
  const std::vector<DeConnection>& connections = environment.GetConnections();
  const bool exists = std::ranges::count(connections, command.connectionName, &DeConnection::name) > 0;
  return exists || connections.empty() ? command.connectionName : connections.front().name;
}

ComPtr<IDispatch> commandObject(const DataEnvironmentRecord& environment, const DeCommand& command) {
  const auto fields = hostCollection(command.fields, [](const std::string& field) {
    return MakeHostObject({{"Name", field}});
  });
  HostObjectProperties properties = {{"Name", command.name},
                                     {"ConnectionName", connectionOf(environment, command)},
                                     {"CommandType", int32_t(command.type)},
                                     {"ParentCommandName", command.parentName},
                                     {"SummaryCommandName", command.groupingName},
                                     {"GrandTotalName", ""},
                                     {"DEFields", fields.get()}};
  // Commands that are each other's parents have no text.
  if (const auto shape = DeGetShapeText(environment, command)) {
    // The two texts are added together, so a command has both properties or neither.
    properties.emplace_back("ShapeText", *shape);
    properties.emplace_back("CommandText", command.text);
  }
  return MakeHostObject(std::move(properties));
}

ComPtr<IDispatch> environmentObject(const DataEnvironmentRecord& environment) {
  // Each command is made with its whole environment, because its connection and its shape text
  // depend on the environment's other members.
  const auto commands = hostCollection(environment.GetCommands(), [&](const DeCommand& command) {
    return commandObject(environment, command);
  });
  const auto connections = hostCollection(environment.GetConnections(), [](const DeConnection& connection) {
    return MakeHostObject({{"Name", connection.name}, {"ConnectionSource", connection.source}});
  });
  const auto designer =
      MakeHostObject({{"DECommands", commands.get()}, {"DEConnections", connections.get()}});
  return MakeHostObject({{"Name", environment.GetName()},
                         {"DesignerID", kDataEnvironmentDesigner},
                         {"Designer", designer.get()}});
}

}  // namespace

ComPtr<IDispatch> OpenProjectFolder(const std::string& folder) {
  std::vector<DataEnvironmentRecord> environments;
  for (const std::string& name : filesIn(folder, "*.dsr")) {
    std::string path = folder;
    QMAppendPathPart(path, name);
    try {
      const auto form = DsrReadFormFile(path);
      // The extension alone does not make a data environment. A form without the value
      // NumRecordsets is passed over, as is a file that gives no form.
      if (form && form->values.contains("NumRecordsets")) environments.emplace_back(*form);
    } catch (const CFileException&) {
      // The project's other files can still be used.
    }
  }
  // Without such files the collection is made of no items, and the call still answers with it.
  return hostCollection(environments, environmentObject);
}

}  // namespace vr
