/*
 * Lets the user choose a command from a tree of environments, connections, commands and fields.
 * The properties of the commands are read through IDispatch into listed_, which has the same order
 * as commands_, so one number serves for both, as the data of a tree item and as the answer.
 * OnInitDialog begins with the commands that have no parent, and showCommand goes down to their
 * children. OnOK stores the selected number, which askForDataEnvironmentCommand returns.
 */
#include "designer/database/environment/environment_dialog.h"

#include "designer/database/environment/environment_file.h"
#include "dialogs/data-environment.h"
#include "framework/dialogs/dialog.h"
#include "platform/system/stack.h"
#include "platform/window/tree.h"

namespace vr {
namespace {

// The numbers of the pictures.
enum class EnvironmentItem : uint8_t { Environment = 1, Procedure, Text, OtherCommand, Field, Connection };

struct ListedCommand {
  std::string environment, connection, name, parent;
  EnvironmentItem kind = EnvironmentItem::OtherCommand;
  bool isShown = false;
};

ListedCommand listCommand(const DataEnvironmentItem& item) {
  ListedCommand listed{.environment = item.environment};
  IDispatch* command = item.object.get();
  // What cannot be read stays empty.
  static_cast<void>(DispatchGetProperty(command, "ConnectionName", listed.connection));
  static_cast<void>(DispatchGetProperty(command, "Name", listed.name));
  static_cast<void>(DispatchGetProperty(command, "ParentCommandName", listed.parent));
  auto type = int32_t(DeCommandType::Unknown);
  static_cast<void>(DispatchGetLong(command, "CommandType", type));
  // Only these two types have pictures of their own. Any other, Unknown included, stays an
  // OtherCommand.
  if (DeCommandType(type) == DeCommandType::Text) listed.kind = EnvironmentItem::Text;
  if (DeCommandType(type) == DeCommandType::StoredProcedure) listed.kind = EnvironmentItem::Procedure;
  return listed;
}

class VDataEnvironmentDialog : public QMDialog {
 public:
  VDataEnvironmentDialog(CWnd* parent, const std::vector<DataEnvironmentItem>& commands)
      : QMDialog(kTemplate, parent), commands_(commands) {}

  // Meaningful only after IDOK: until then chosen_ is -1, which would become a huge size_t.
  size_t GetSelection() const { return size_t(chosen_); }

 private:
  using enum dataEnvironmentDialog::Id;
  enum : intptr_t { kNoCommand = -1, kFieldOfCommand = -2 };  // in place of a command's number

  bool OnInitDialog() override {
    constexpr Color kTransparent = rgb(255, 0, 255);
    tree().SetImageList(CImageList("16585", 16, kTransparent), TVSIL_STATE);
    // The list must be complete before the first command is shown. showCommand searches all of it
    // for children and works out numbers from the addresses of its elements, which would move if
    // the vector grew.
    for (const DataEnvironmentItem& command : commands_) listed_.push_back(listCommand(command));
    for (const ListedCommand& command : listed_) {
      // A command with a parent is not placed here, but below that parent by showCommand.
      if (!command.parent.empty()) continue;
      const HTREEITEM environment = branch(TVI_ROOT, command.environment, EnvironmentItem::Environment);
      showCommand(branch(environment, command.connection, EnvironmentItem::Connection), command);
    }
    return QMDialog::OnInitDialog();
  }

  void UpdateControls() override { enable(IDOK, selectedCommand() >= 0); }

  intptr_t OnMessage(const Msg& m) override {
    // A double click on a field chooses its command. On an environment or a connection the number
    // is negative, and the message goes on to the base class.
    if (m.key() == notify(kTree, NM_DBLCLK) && selectedCommand() >= 0) {
      OnOK();
      return 0;
    }
    return QMDialog::OnMessage(m);
  }

  void OnOK() override {
    // Read before the base class closes the dialog, while the tree can still be asked.
    chosen_ = selectedCommand();
    QMDialog::OnOK();
  }

  CTreeCtrl& tree() { return control<CTreeCtrl>(kTree); }

  HTREEITEM insert(HTREEITEM parent, const std::string& text, EnvironmentItem kind, intptr_t data) {
    // The kind goes in as the index of a state image. Index 0 means no state image in a tree
    // control, so the kinds begin at 1.
    return tree().InsertItem({.parent = parent,
                              .after = TVI_LAST,
                              .item = {.mask = TVIF_TEXT | TVIF_STATE | TVIF_PARAM,
                                       .state = INDEXTOSTATEIMAGEMASK(int(kind)),
                                       .stateMask = kStateImages,
                                       .text = text,
                                       .data = uintptr_t(data)}});
  }

  HTREEITEM branch(HTREEITEM parent, const std::string& text, EnvironmentItem kind) {
    // Looks for a sibling with the same text before adding one. Two commands of environment E with
    // connections C and D thus give one branch E with two branches below it.
    HTREEITEM item = parent == TVI_ROOT ? tree().GetRootItem() : tree().GetChildItem(parent);
    while (item && tree().GetItemText(item) != text) item = tree().GetNextSiblingItem(item);
    return item ? item : insert(parent, text, kind, kNoCommand);
  }

  // A command is shown once, even if commands are each other's parents.
  void showCommand(HTREEITEM parent, const ListedCommand& command) {
    // The difference of addresses is the position in the list, so the command must be an element
    // of listed_ and not a copy.
    const auto number = size_t(&command - listed_.data());
    // The mark is set before the children are visited, so a circle comes back to a marked command
    // and stops. The stack check comes first and limits very deep trees; a command refused by it
    // is not marked.
    if (isStackNearlyFull() || std::exchange(listed_[number].isShown, true)) return;
    const HTREEITEM item = insert(parent, command.name, command.kind, intptr_t(number));
    showFields(item, commands_[number].object.get());
    // The name of the parent is not enough, since another environment or connection may have a
    // command of the same name.
    for (const ListedCommand& child : listed_)
      if (child.parent == command.name && child.environment == command.environment &&
          child.connection == command.connection)
        showCommand(item, child);
  }

  void showFields(HTREEITEM command, IDispatch* object) {
    ComPtr<IDispatch> fields;
    std::vector<ComPtr<IDispatch>> all;
    // A command whose fields cannot be read still stands in the tree, only without fields.
    if (DispatchGetObject(object, "DEFields", fields) != S_OK) return;
    static_cast<void>(
        DispatchGetItems(fields.get(), DISPATCH_PROPERTYGET, all));  // Fields before a failure count.
    for (const ComPtr<IDispatch>& field : all) {
      std::string name;
      // The first field without a readable name ends the list, and the fields before it stay.
      if (DispatchGetProperty(field.get(), "Name", name) != S_OK) return;
      insert(command, name, EnvironmentItem::Field, kFieldOfCommand);
    }
  }

  // A field stands for its command.
  intptr_t selectedCommand() {
    const HTREEITEM item = tree().GetSelectedItem();
    if (!item) return kNoCommand;
    const auto data = intptr_t(tree().GetItemData(item));
    // Fields are inserted directly below their command, so one step up reaches its number.
    // Environments and connections give kNoCommand, which keeps OK disabled.
    return data == kFieldOfCommand ? intptr_t(tree().GetItemData(tree().GetParentItem(item))) : data;
  }

  // Belongs to the caller and must stay unchanged while the dialog runs, because the numbers in
  // the tree are positions in it.
  const std::vector<DataEnvironmentItem>& commands_;
  std::vector<ListedCommand> listed_;
  intptr_t chosen_ = kNoCommand;
};

}  // namespace

std::optional<size_t> askForDataEnvironmentCommand(CWnd* parent,
                                                   const std::vector<DataEnvironmentItem>& commands) {
  VDataEnvironmentDialog dialog(parent, commands);
  if (dialog.DoModal() != IDOK) return {};
  return dialog.GetSelection();
}

}  // namespace vr
