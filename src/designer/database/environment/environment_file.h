// A data environment of the host project, as its form file tells it: connections, and commands over them.
//
//   Begin {3D2A6C10-51B7-4E6F-9A58-07C1E2B4D963} Shop
//      NumConnections  =   1
//      BeginProperty Connection1
//         ConnectionName  =   "Archive"
//         ConnectionSource=   "Data Source=Archive"
//      EndProperty
//      NumRecordsets   =   2
//      BeginProperty Recordset1
//         CommandName     =   "Customers"
//         CommandText     =   "SELECT * FROM customers"
//         Grouping        =   -1  'True
//         GroupingName    =   "Countries"
//         NumFields ...   =   each with a block Field1, Field2 ...
//         NumGroups ...   =   the fields that it is grouped by: Grouping1 ...
//      EndProperty
//      BeginProperty Recordset2
//         CommandName     =   "Orders"
//         ParentCommandName=   "Customers"
//         RelationCount ...=   the fields that relate it to its parent: Relation1 ...
//
// Commands form trees. A report reads such a tree as one table, named after its top command:
// "Shop_Customers". A child's fields have its name in front there, "Orders-total", and below a grouped top
// command all fields but those that it is grouped by have that name in front too: "Customers-Orders-total".
#pragma once
#include "designer/database/import/form_text.h"

namespace vr {

enum class DeCommandType : int32_t { Text = 1, Table = 2, StoredProcedure = 4, Unknown = 8 };

struct DeConnection {
  std::string name, source;
};

struct DeRelation {
  std::string parentField, childField;
};

struct DeCommand {
  std::string name;
  std::string connectionName;
  std::string parentName;  // empty for a top command
  DeCommandType type = DeCommandType::Unknown;
  std::string text;
  bool isGrouped = false;  // by one field or more
  std::string groupingName;
  std::vector<std::string> fields, groupingFields;
  std::vector<DeRelation> relations;
};

// A command, or the groups that it is divided into.
struct DeMember {
  const DeCommand* command = nullptr;
  bool isGrouping = false;
  explicit operator bool() const { return command; }
};

class DataEnvironmentRecord {
 public:
  explicit DataEnvironmentRecord(const DsrBlock& designer);

  const std::string& GetName() const { return name_; }
  const std::vector<DeConnection>& GetConnections() const { return connections_; }
  const std::vector<DeCommand>& GetCommands() const { return commands_; }

  // By the command's name or the one of its groups. Letter case counts. Null when there is none.
  DeMember FindCommand(std::string_view name) const;
  // The commands that name this one as their parent, in the order of the file.
  std::vector<const DeCommand*> GetChildren(const DeCommand&) const;
  // The member for a group header, from 0, of a report that reads the tree of this member: its commands in
  // the order of the file, and before each of them its groups if it has any. Null behind the last.
  DeMember GetCommandForLevel(std::string_view member, size_t level) const;
  struct Column {
    std::string table, field;
  };
  // The name that a field of a member has in the report's table. Nothing when the member or a parent is
  // unknown, or when commands are each other's parents.
  std::optional<Column> ResolveControlField(std::string_view member, std::string_view field) const;

 private:
  struct NamedCommand {
    size_t command;
    bool isGrouping;
  };
  void noteTree(size_t top);

  std::string name_;
  std::vector<DeConnection> connections_;
  std::vector<DeCommand> commands_;
  std::vector<std::optional<size_t>> tops_;  // The top command of each one. None below an unknown parent.
  std::map<std::string, NamedCommand, std::less<>> byName_;
  std::map<std::string, std::vector<size_t>, std::less<>> byParent_;
};

}  // namespace vr
