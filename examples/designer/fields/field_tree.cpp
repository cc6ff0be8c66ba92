#include "designer/fields/field_tree.h"

#include <algorithm>
#include <map>
#include <set>

#include "platform/window/application.h"
#include "platform/window/menu.h"

using namespace vr;

namespace {

enum Picture { kTable, kColumn, kField, kGroup };  // in the library's picture 16470
constexpr char kBehind = '\n';                     // between the texts of a path

enum MenuCommand : uint16_t { kNew = 1, kInsert, kEdit, kRename, kDelete, kBrowse };
struct FieldAction {
  MenuCommand command;
  const char* text;
  FieldKind::Action FieldKind::*member;
};
constexpr FieldAction kActions[] = {{kEdit, "&Edit...", &FieldKind::edit},
                                    {kRename, "&Rename...", &FieldKind::rename},
                                    {kDelete, "&Delete", &FieldKind::remove},
                                    {kBrowse, "&Browse Data...", &FieldKind::browse}};

ClipFormat fieldFormat() {
  return RegisterClipboardFormat("Vantrel Designer Field");
}

// Whether a change of the report leaves its fields as they are, such as those that come with every key and
// every move of an object. A change without a notice may stand for any other.
bool leavesFields(const Change& change) {
  switch (change.code) {
    case Change::SectionHeight:
    case Change::ObjectMoved:
    case Change::ObjectFont:
    case Change::ObjectFormat:
    case Change::TextEdited:
    case Change::TextSelection:
    case Change::TextFormat:
    case Change::TextAlignment: return change.hasNotice;
    default: return false;
  }
}

}  // namespace

void FieldTree::Show(const client::Report& report) {
  report_ = report;
  isCurrent_ = false;
  for (Node& node : nodes_)
    if (node.field) node.field->offer = {};  // A field would keep its report alive, and with it the file.
}

void FieldTree::onChange(const Change& change) {
  isCurrent_ &= leavesFields(change);
}

void FieldTree::Update() {
  if (!report_ || isCurrent_) return;
  std::vector<Node> nodes = read();  // It fails while the report prints.
  isCurrent_ = true;
  if (std::ranges::equal(nodes, nodes_, {}, &Node::path, &Node::path))
    for (size_t i = 0; i < nodes.size(); ++i) nodes[i].item = nodes_[i].item;
  else
    fill(nodes);
  nodes_ = std::move(nodes);
  for (const Node& node : nodes_)
    SetItemState(node.item, node.field && node.field->isUsed ? TVIS_BOLD : 0, TVIS_BOLD);
}

std::vector<FieldTree::Node> FieldTree::read() const {
  std::vector<Node> nodes;
  for (const FieldKind& kind : fieldKinds()) {
    nodes.push_back({&kind, kind.title});
    std::string table;
    for (ListedField& field : kind.list(report_)) {
      if (field.table != std::exchange(table, field.table))
        nodes.push_back({&kind, std::string(kind.title) + kBehind + table});
      const std::string around = table.empty() ? kind.title : std::string(kind.title) + kBehind + table;
      nodes.push_back({&kind, around + kBehind + field.name});
      if (field.offer.field || field.offer.special) nodes.back().field = std::move(field);
    }
  }
  return nodes;
}

// Branches that were open stay so, and the selected field stays selected.
void FieldTree::fill(std::vector<Node>& nodes) {
  std::set<std::string> open;
  for (const Node& node : nodes_)
    if (GetItemState(node.item, TVIS_EXPANDED)) open.insert(node.path);
  // A branch also opens when it gets its first fields: that of the tables always, the others once the tree
  // has been filled before, for then the user has just made the field.
  for (const FieldKind& kind : fieldKinds()) {
    const bool isDatabase = &kind == fieldKinds().data();
    const auto isOfKind = [&](const Node& node) {
      return node.field && node.kind == &kind;
    };
    if ((isDatabase || !nodes_.empty()) && std::ranges::none_of(nodes_, isOfKind)) open.insert(kind.title);
  }
  const std::string selected = selectedNode() ? selectedNode()->path : "";

  DeleteAllItems();
  std::map<std::string, HTREEITEM> items;
  for (size_t i = 0; i < nodes.size(); ++i) {
    Node& node = nodes[i];
    const size_t end = node.path.rfind(kBehind);
    const HTREEITEM parent = end == node.path.npos ? TVI_ROOT : items[node.path.substr(0, end)];
    const int picture = !node.field                 ? end == node.path.npos ? kGroup : kTable
                        : node.field->table.empty() ? kField
                                                    : kColumn;
    node.item = InsertItem(node.path.substr(end + 1), picture, picture, parent);  // npos + 1 is 0
    SetItemData(node.item, i);
    items[node.path] = node.item;
  }
  for (const std::string& path : open)
    if (items.contains(path)) Expand(items[path], TVE_EXPAND);
  if (items.contains(selected)) SelectItem(items[selected]);
}

const FieldTree::Node* FieldTree::selectedNode() const {
  const HTREEITEM item = GetSelectedItem();
  const size_t index = item ? GetItemData(item) : nodes_.size();
  return index < nodes_.size() ? &nodes_[index] : nullptr;
}

// ---- Placing fields

std::shared_ptr<DataObject> FieldTree::selectedData() const {
  const Node* const node = selectedNode();
  if (!node || !node->field) return nullptr;
  const auto data = std::make_shared<COleDataSource>();
  data->CacheGlobalData(fieldFormat(), node->path);  // The tree may be filled again meanwhile.
  return data;
}

std::optional<DraggedField> FieldTree::fieldOf(const DataObject& data) const {
  const std::optional<std::string> path = data.data(fieldFormat());
  for (const Node& node : nodes_)
    if (node.field && node.path == path && (node.field->offer.field || node.field->offer.special))
      return node.field->offer;
  return {};
}

// ---- What can be done with a field

void FieldTree::openMenu(Point onScreen) {
  const Node* const node = selectedNode();
  if (!node) return;
  CMenu menu;
  if (node->kind->create) menu.AppendMenu(MF_STRING, kNew, node->kind->creates);
  if (node->field) menu.AppendMenu(MF_STRING, kInsert, "&Insert");
  for (const FieldAction& action : kActions)
    if (node->field && node->kind->*action.member) menu.AppendMenu(MF_STRING, action.command, action.text);
  if (menu.GetMenuItemCount()) menu.TrackPopupMenu(onScreen, *this);
}

// Works on a copy of the node: dialogs serve messages, by which the tree may be filled again.
void FieldTree::run(uint16_t command) {
  const Node* const selected = selectedNode();
  if (!selected) return;
  const FieldKind& kind = *selected->kind;
  const std::optional<ListedField> field = selected->field;
  const int32_t window = int32_t(GetTopLevelParent()->handle());
  if (command != kInsert) host_.endEditing();  // What is inserted goes into the text that is edited.
  if (command == kNew && kind.create)
    host_.run([&] { kind.create(report_.as<client::DReport>(), window, host_.project()); });
  if (command == kInsert && field && onInsert) onInsert(field->offer);
  for (const FieldAction& action : kActions)
    if (command == action.command && field && kind.*action.member)
      host_.run([&] { (kind.*action.member)(field->offer.field, window); });
}

bool FieldTree::OnChildNotify(const Msg& m, intptr_t& answer) {
  if (m.id != WM_NOTIFY) return CTreeCtrl::OnChildNotify(m, answer);
  switch (int32_t(m.code())) {
    case TVN_BEGINDRAG:
      SelectItem(reinterpret_cast<const NMTREEVIEW*>(m.lParam)->newItem.item);
      if (const auto data = selectedData()) DoDragDrop(*this, data, DropCopy);
      return true;
    case NM_DBLCLK: {  // Branches open, and a kind without fields gets its first one.
      const Node* const node = selectedNode();
      run(node && node->path == node->kind->title && !GetChildItem(node->item) ? kNew : kInsert);
      return false;
    }
    case TVN_KEYDOWN:
      if (reinterpret_cast<const NMTVKEYDOWN*>(m.lParam)->key == VK_DELETE) run(kDelete);
      return false;
    case NM_RCLICK:
      SelectItem(reinterpret_cast<const NMTREEVIEW*>(m.lParam)->newItem.item);
      openMenu(GetCursorPos());
      return true;
  }
  return CTreeCtrl::OnChildNotify(m, answer);
}

intptr_t FieldTree::OnMessage(const Msg& m) {
  if (m.id == WM_CONTEXTMENU) {
    openMenu(m.point());
    return 0;
  }
  if (m.id == WM_COMMAND && !m.code()) {
    run(m.control());
    return 0;
  }
  return CTreeCtrl::OnMessage(m);
}
