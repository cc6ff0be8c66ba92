#include "designer/database/environment/environment_file.h"

#include "database/access/table_names.h"

namespace vr {
namespace {

constexpr char kBetweenNames = '-';

// The blocks "Field1" to "FieldN", where `count` is the key of N.
std::vector<const DsrBlock*> countedBlocks(const DsrBlock& block, std::string_view word,
                                           std::string_view count) {
  std::vector<const DsrBlock*> found;
  for (const auto& [number, one] : block.List(word, 1, block.Number(count))) found.push_back(one);
  return found;
}

std::vector<std::string> fieldNames(const DsrBlock& command, std::string_view word, std::string_view count) {
  std::vector<std::string> names;
  for (const DsrBlock* field : countedBlocks(command, word, count)) names.push_back(field->Text("Name"));
  return names;
}

DeCommand readCommand(const DsrBlock& block) {
  DeCommand command;
  command.name = block.Text("CommandName");
  command.connectionName = block.Text("ActiveCommandName");  // The file keeps it under this key.
  command.parentName = block.Text("ParentCommandName");
  command.type = DeCommandType(block.Number("CommandType", int32_t(DeCommandType::Unknown)));
  command.text = block.Text("CommandText");
  command.groupingName = block.Text("GroupingName");
  command.fields = fieldNames(block, "Field", "NumFields");
  command.groupingFields = fieldNames(block, "Grouping", "NumGroups");
  command.isGrouped = block.Flag("Grouping") && !command.groupingFields.empty();
  for (const DsrBlock* relation : countedBlocks(block, "Relation", "RelationCount"))
    command.relations.push_back({relation->Text("ParentField"), relation->Text("ChildField")});
  return command;
}

}  // namespace

DataEnvironmentRecord::DataEnvironmentRecord(const DsrBlock& designer) : name_(designer.name) {
  for (const DsrBlock* block : countedBlocks(designer, "Connection", "NumConnections"))
    connections_.push_back({block->Text("ConnectionName"), block->Text("ConnectionSource")});
  for (const DsrBlock* block : countedBlocks(designer, "Recordset", "NumRecordsets"))
    commands_.push_back(readCommand(*block));
  for (size_t i = 0; i < commands_.size(); ++i) {
    const DeCommand& command = commands_[i];
    byName_.insert({command.name, NamedCommand{i, false}});  // The first of a name counts.
    byName_.insert({command.groupingName, NamedCommand{i, true}});
    if (!command.parentName.empty()) byParent_[command.parentName].push_back(i);
  }
  tops_.resize(commands_.size());
  for (size_t i = 0; i < commands_.size(); ++i)
    if (commands_[i].parentName.empty()) noteTree(i);
}

void DataEnvironmentRecord::noteTree(size_t top) {
  for (std::vector<size_t> open = {top}; !open.empty();) {
    const size_t command = open.back();
    open.pop_back();
    if (tops_[command]) continue;
    tops_[command] = top;
    if (const auto found = byParent_.find(commands_[command].name); found != byParent_.end())
      open.insert(open.end(), found->second.begin(), found->second.end());
  }
}

DeMember DataEnvironmentRecord::FindCommand(std::string_view name) const {
  const auto found = byName_.find(name);
  if (found == byName_.end()) return {};
  return {&commands_[found->second.command], found->second.isGrouping};
}

std::vector<const DeCommand*> DataEnvironmentRecord::GetChildren(const DeCommand& parent) const {
  std::vector<const DeCommand*> children;
  if (const auto found = byParent_.find(parent.name); found != byParent_.end())
    for (const size_t child : found->second) children.push_back(&commands_[child]);
  return children;
}

DeMember DataEnvironmentRecord::GetCommandForLevel(std::string_view member, size_t level) const {
  const auto known = byName_.find(member);
  if (known == byName_.end() || !tops_[known->second.command]) return {};
  for (size_t i = 0; i < commands_.size(); ++i) {
    if (tops_[i] != tops_[known->second.command]) continue;
    if (commands_[i].isGrouped && level-- == 0) return {&commands_[i], true};
    if (level-- == 0) return {&commands_[i], false};
  }
  return {};
}

std::optional<DataEnvironmentRecord::Column> DataEnvironmentRecord::ResolveControlField(
    std::string_view member, std::string_view field) const {
  std::string prefix;
  DeMember found = FindCommand(member);
  for (size_t steps = 0; found && !found.command->parentName.empty(); ++steps) {
    if (steps == commands_.size()) return {};  // They are each other's parents.
    prefix.insert(0, found.command->name + kBetweenNames);
    found = FindCommand(found.command->parentName);
  }
  if (!found) return {};
  const DeCommand& top = *found.command;
  if (!found.isGrouping && top.isGrouped) prefix.insert(0, top.name + kBetweenNames);
  return Column{DBNameForTable(name_ + '_' + top.name), prefix + std::string(field)};
}

}  // namespace vr
