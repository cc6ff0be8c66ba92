/*
 * Builds the SHAPE text of a command and everything below it by recursion. Write produces one
 * command and calls writeChildren, which calls Write again for each child and adds the relation to
 * the parent. DeGetShapeText starts at the top, and catches the CommandCircle that ends the
 * recursion from any depth.
 */
#include "designer/database/environment/command_text.h"

namespace vr {
namespace {

// Commands that are each other's parents would never end, so a tree that goes on beyond this is refused.
constexpr size_t kLargestTree = 256;
struct CommandCircle {};

// A quote inside a name is doubled, so a"b becomes "a""b" and cannot end the name early.
std::string quotedName(std::string_view name) {
  std::string quoted = "\"";
  for (const char c : name) quoted.append(c == '"' ? 2 : 1, c);
  return quoted + '"';
}

class ShapeWriter {
 public:
  explicit ShapeWriter(const DataEnvironmentRecord& environment) : environment_(environment) {}

  bool IsPlain(const DeCommand& command) const {
    return !command.isGrouped && environment_.GetChildren(command).empty();
  }

  // The command and those below it, without the leading word.
  std::string Write(const DeCommand& command) {
    // Counts the commands of the whole text, not the depth: the 257th throws. The count is not
    // reset, so each text needs its own writer.
    if (++written_ > kLargestTree) throw CommandCircle();
    const std::string name = " AS " + quotedName(command.name);
    std::string text = '{' + DeGetSql(command.type, command.text) + '}';
    if (const std::string children = writeChildren(command); !children.empty()) {
      text += name + children;
      // The brackets make the command with its children one source for COMPUTE. For a grouped A
      // this gives (SHAPE {...} AS "A" APPEND (...)) AS "A" COMPUTE "A" BY "country".
      if (command.isGrouped) text = "(SHAPE " + text + ')';
    }
    if (!command.isGrouped) return text;

    text += name + " COMPUTE " + quotedName(command.name) + " BY ";
    for (const std::string& field : command.groupingFields)
      text += (&field == &command.groupingFields.front() ? "" : ", ") + quotedName(field);
    return text;
  }

 private:
  std::string writeChildren(const DeCommand& parent) {
    std::string text;
    for (const DeCommand* child : environment_.GetChildren(parent)) {
      const std::string name = " AS " + quotedName(child->name);
      text += text.empty() ? " APPEND (" : ", (";
      // A plain child is just {...}. One with groups or children is a shape of its own and needs
      // the word SHAPE and brackets.
      text += IsPlain(*child) ? Write(*child) : "(SHAPE " + Write(*child) + ')';
      text += name + relationOf(*child) + ')' + name;
    }
    return text;
  }

  static std::string relationOf(const DeCommand& child) {
    std::string text;
    // Two pairs give RELATE "a" TO "b", "c" TO "d". Without pairs the text is empty and RELATE is
    // left out.
    for (const DeRelation& pair : child.relations)
      text += (text.empty() ? " RELATE " : ", ") + quotedName(pair.parentField) + " TO " +
              quotedName(pair.childField);
    return text;
  }

  const DataEnvironmentRecord& environment_;
  size_t written_ = 0;
};

}  // namespace

std::string DeGetSql(DeCommandType type, const std::string& text) {
  constexpr std::string_view kPlain = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_.";
  if (type != DeCommandType::Table) return text;
  // Without quotes, a server may have the letters in another case.
  const bool isPlain = text.find_first_not_of(kPlain) == text.npos;
  return "SELECT * FROM " + (isPlain ? text : quotedName(text));
}

std::optional<std::string> DeGetShapeText(const DataEnvironmentRecord& environment,
                                          const DeCommand& command) {
  ShapeWriter writer(environment);
  if (writer.IsPlain(command)) return "";
  try {
    return "SHAPE " + writer.Write(command);
  } catch (const CommandCircle&) {
    return {};
  }
}

}  // namespace vr
