/*
 * Builds the tree of data sources and answers, for each node in it, where it leads and how it
 * looks. Children belong to their parent, while properties, connect data and roles are found by
 * walking up the parents. That walk stops at the top folders, because children of the root get no
 * parent, so nothing set on the root is inherited. The look of a node comes from one table by its
 * kind. Sessions are looked up in the driver registry when asked for, since a handle that was
 * noted earlier may have been closed.
 */
#include "designer/database/explorer/node.h"

#include <algorithm>

#include "database/access/registry/driver_registry.h"
#include "framework/app/message.h"
#include "framework/base/text.h"
#include "platform/base/enum_size.h"
#include "platform/system/locale.h"
#include "platform/system/names.h"

namespace vr {
namespace {

// What the kinds of nodes look like, and which of them stand by themselves. The second picture is that of a
// server that is logged on, and of what has been added to the report.
struct NodeLook {
  ExplorerNodeKind kind;
  bool isLeaf;
  uint32_t image, selectedImage;
};
constexpr auto kFirstBridgeKind = size_t(ExplorerNodeKind::BridgeSource);  // The number before it is free.
constexpr NodeLook kNodeLooks[] = {
    {ExplorerNodeKind::Root, false, 0, 0},
    {ExplorerNodeKind::NewConnection, true, 16774, 16774},
    {ExplorerNodeKind::ConnectOption, true, 16774, 16774},
    {ExplorerNodeKind::Server, false, 22744, 22745},
    {ExplorerNodeKind::DriverEntry, false, 22748, 22749},
    {ExplorerNodeKind::Folder, false, 22748, 22749},
    {ExplorerNodeKind::Table, true, 22746, 22747},
    {ExplorerNodeKind::TableGroup, false, 22750, 22751},
    {ExplorerNodeKind::NoItems, true, 16583, 16583},
    {ExplorerNodeKind::BridgeSource, false, 22744, 22745},
    {ExplorerNodeKind::BridgeCatalog, false, 22750, 22751},
    {ExplorerNodeKind::BridgeTable, true, 22746, 22747},
    {ExplorerNodeKind::DatabaseFile, true, 22746, 22747},
    {ExplorerNodeKind::FindDatabaseFile, false, 22748, 22749},
    {ExplorerNodeKind::FindQueryFile, false, 22748, 22749},
};
// Each kind needs a row, because lookOf dereferences what it finds without a check. The kinds 0 to
// 8 make 9 rows, and 16 - 10 = 6 come after the gap, which gives 15.
static_assert(std::size(kNodeLooks) == enumSize<ExplorerNodeKind>() +
                                           enumSize<ExplorerNodeKind, kFirstBridgeKind>() - kFirstBridgeKind);
constexpr NodeLook kStoredProcedure = {ExplorerNodeKind::Table, true, 16775, 16776};

const NodeLook& lookOf(ExplorerNodeKind kind) {
  return *std::ranges::find(kNodeLooks, kind, &NodeLook::kind);
}

// A stored procedure has the kind Table, so it must be told apart before the kind is looked up. A
// node with a role looks like a folder, whatever its kind.
const NodeLook& lookOf(const ExplorerNode& node) {
  if (node.tableKind == TableKind::StoredProcedure) return kStoredProcedure;
  return lookOf(node.GetRole() == ExplorerRole::None ? node.GetKind() : ExplorerNodeKind::Folder);
}

constexpr std::pair<ExplorerSourceType, uint32_t> kSourceTypes[] = {
    {ExplorerSourceType::File, textId::fileSource},
    {ExplorerSourceType::Server, textId::sqlSource},
    {ExplorerSourceType::Document, textId::dictionaryFilesFolder},
};

}  // namespace

ExplorerNode::ExplorerNode(ExplorerNodeKind kind, std::string name, ExplorerRole role)
    : kind_(kind), role_(role), name_(std::move(name)) {}

ExplorerNode::~ExplorerNode() = default;

// A node without a parent answers with its own role, so the root does as well.
ExplorerRole ExplorerNode::GetTopRole() const {
  const ExplorerNode* top = this;
  while (top->parent_) top = top->parent_;
  return top->role_;
}

// A description belongs to the old name. To give a node both, set the name first.
void ExplorerNode::SetName(std::string name) {
  name_ = std::move(name);
  description_.clear();
}

// With the name "CUST" and the description "Customers", mode 1 gives "Customers", mode 2 "CUST
// [Customers]", and another mode "CUST". Without a description it is the name in every mode.
std::string ExplorerNode::GetDisplayName(int displayMode) const {
  if (description_.empty()) return name_;
  if (displayMode == 1) return description_;
  return displayMode == 2 ? name_ + " [" + description_ + "]" : name_;
}

uint32_t ExplorerNode::GetImage() const {
  return lookOf(*this).image;
}

uint32_t ExplorerNode::GetSelectedImage() const {
  return lookOf(*this).selectedImage;
}

bool ExplorerNode::IsInUse() const {
  return added || FindSession() != kNoSession;
}

// Goes by the kind alone, not by the children that are there now: a folder that has not been
// filled yet can still be opened.
bool ExplorerNode::HasChildren() const {
  return !lookOf(kind_).isLeaf;
}

// ---- The tree

ExplorerNode* ExplorerNode::FindChildByName(std::string_view name) const {
  // The name must match in its letter case too, unlike in the sorted insertions below. Of several
  // equal names the first child is found.
  const auto child = std::ranges::find(children_, name, &ExplorerNode::name_);
  return child == children_.end() ? nullptr : child->get();
}

ExplorerNode* ExplorerNode::FindChild(ExplorerNodeKind kind, std::string_view name) const {
  for (const auto& child : children_)
    if (child->kind_ == kind && child->name_ == name) return child.get();
  return nullptr;
}

// The position may be at most the number of children. The returned reference stays valid when the
// vector grows, since only the pointers move.
ExplorerNode& ExplorerNode::insertChild(size_t position, std::unique_ptr<ExplorerNode> child) {
  child->parent_ = kind_ == ExplorerNodeKind::Root ? nullptr : this;
  return **children_.insert(children_.begin() + ptrdiff_t(position), std::move(child));
}

ExplorerNode& ExplorerNode::AddChild(std::unique_ptr<ExplorerNode> child) {
  return insertChild(children_.size(), std::move(child));
}

// Expects children that are sorted already. Between "Alpha" and "Delta", "beta" goes to position
// 1; a name that is equal but for its case goes before the one already there.
ExplorerNode& ExplorerNode::AddSortedChild(std::unique_ptr<ExplorerNode> child) {
  const auto next = std::ranges::find_if(
      children_, [&](const auto& other) { return QMStrCmpI(other->name_, child->name_) >= 0; });
  return insertChild(size_t(next - children_.begin()), std::move(child));
}

// Sorts only the new nodes among themselves and puts them after the existing children. A node
// without a description is sorted by its name, even when descriptions are wanted.
void ExplorerNode::AddSortedChildren(std::vector<std::unique_ptr<ExplorerNode>> added, bool byDescription) {
  const auto textOf = [&](const std::unique_ptr<ExplorerNode>& node) -> const std::string& {
    return byDescription && !node->description_.empty() ? node->description_ : node->name_;
  };
  // Most drivers list their tables in this order already.
  const auto comesFirst = [](const std::string& a, const std::string& b) {
    return QMStrCmpI(a, b) < 0;
  };
  // Equal neighbours count as sorted, so a list that passes keeps its order, and no keys need to
  // be made.
  if (!std::ranges::is_sorted(added, comesFirst, textOf)) {
    std::vector<std::pair<std::string, std::unique_ptr<ExplorerNode>>> keyed;
    keyed.reserve(added.size());
    for (auto& node : added) {
      // The key is made once for each node instead of at each comparison, and before the move,
      // which leaves a null pointer in the list that textOf could not read.
      std::string key = sortKey(LOCALE_USER_DEFAULT, NORM_IGNORECASE, textOf(node));
      keyed.push_back({std::move(key), std::move(node)});
    }
    // Stable, so that nodes with equal keys stay in the order in which they came.
    std::ranges::stable_sort(keyed, {}, [](const auto& one) -> const std::string& { return one.first; });
    std::ranges::transform(keyed, added.begin(), [](auto& one) { return std::move(one.second); });
  }
  children_.reserve(children_.size() + added.size());
  for (auto& node : added) AddChild(std::move(node));
}

std::unique_ptr<ExplorerNode> ExplorerNode::RemoveChild(const ExplorerNode& child) {
  const auto place = std::ranges::find(children_, &child, &std::unique_ptr<ExplorerNode>::get);
  if (place == children_.end()) return nullptr;
  // Taken out before the erase, which would otherwise destroy the node. Without a parent it no
  // longer inherits anything, so read inherited properties before removing it.
  std::unique_ptr<ExplorerNode> removed = std::move(*place);
  children_.erase(place);
  removed->parent_ = nullptr;
  return removed;
}

// Each new action goes to the front, so the one added last stands first. Both kind and text are
// compared: the same kind with another text is a second action.
void ExplorerNode::addAction(ExplorerNodeKind kind, uint32_t text) {
  std::string name = resourceText(text);
  if (!FindChild(kind, name)) insertChild(0, std::make_unique<ExplorerNode>(kind, std::move(name)));
}

void ExplorerNode::AddNewConnectionChild(uint32_t text) {
  addAction(ExplorerNodeKind::NewConnection, text);
}

void ExplorerNode::AddConnectOptionChild(uint32_t text) {
  addAction(ExplorerNodeKind::ConnectOption, text);
}

// ---- What leads to the data source

const std::string* ExplorerNode::GetProperty(ExplorerProperty key) const {
  // The nearest node wins, and a value that is present but empty also ends the search. It hides
  // the one further up.
  for (const ExplorerNode* node = this; node; node = node->parent_)
    if (const std::string* value = node->properties_.Find(key)) return value;
  return nullptr;
}

std::string ExplorerNode::GetPropertyText(ExplorerProperty key) const {
  const std::string* value = GetProperty(key);
  return value ? *value : std::string();
}

ExplorerProperties ExplorerNode::GetAllProperties() const {
  ExplorerProperties all;
  // Goes from the node upwards, and Inherit adds only keys that are still missing, so the result
  // agrees with GetProperty for each key.
  for (const ExplorerNode* node = this; node; node = node->parent_) all.Inherit(node->properties_);
  return all;
}

// The type is kept as the text of a resource, not as a number. A text that equals none of the
// three, such as one written in another language, gives Unknown.
ExplorerSourceType ExplorerNode::GetSourceType() const {
  const std::string* value = GetProperty(ExplorerProperty::SourceType);
  if (!value) return ExplorerSourceType::Unknown;
  for (const auto& [type, text] : kSourceTypes)
    if (*value == resourceText(text)) return type;
  return ExplorerSourceType::Unknown;
}

// Unknown has no row in the table, so setting it leaves the property as it was.
void ExplorerNode::SetSourceType(ExplorerSourceType type) {
  for (const auto& [known, text] : kSourceTypes)
    if (known == type) SetProperty(ExplorerProperty::SourceType, resourceText(text));
}

// The node itself comes first, then those above it; null when none of them has data.
const ExplorerNode* ExplorerNode::nodeWithData() const {
  const ExplorerNode* node = this;
  while (node && !node->data_) node = node->parent_;
  return node;
}

std::shared_ptr<DBGlobalBuffer> ExplorerNode::GetData() const {
  const ExplorerNode* node = nodeWithData();
  return node ? node->data_ : nullptr;
}

void ExplorerNode::SetData(std::shared_ptr<DBGlobalBuffer> data) {
  // A log-on through a table thus renews the data at its server, where the sibling tables find
  // them too. The cast is sound because the walk started from this node, which is not const.
  const ExplorerNode* node = nodeWithData();
  (node ? const_cast<ExplorerNode*>(node) : this)->data_ = std::move(data);
}

DBLogOnTexts ExplorerNode::GetLogOn() const {
  return {.serverType = GetPropertyText(ExplorerProperty::ServerType),
          .serverName = GetPropertyText(ExplorerProperty::Server),
          .database = GetPropertyText(ExplorerProperty::Database),
          .userId = GetPropertyText(ExplorerProperty::UserName)};
}

// Tries the noted handle first, then any open session that suits the log-on texts. A session found
// in the second way is not noted in the node.
DBSessionHandle ExplorerNode::FindSession() const {
  if (kind_ != ExplorerNodeKind::Server) return kNoSession;
  // The registry is asked because the session may have ended since the handle was noted.
  if (session != kNoSession && DBRegistry().LookupSession(session)) return session;
  const DBLogOnTexts logOn = GetLogOn();
  if (logOn.serverName.empty()) return kNoSession;
  // A data source names no user before its first log-on, which then takes the session of any.
  const std::shared_ptr<DBSession> open = DBRegistry().FindSession(
      GetPropertyText(ExplorerProperty::DriverName), logOn,
      logOn.userId.empty() ? DBLogOnMatch::Database : DBLogOnMatch::User, GetData().get());
  return open ? open->handle : kNoSession;
}

bool ExplorerNode::IsSameConnection(const ExplorerNode& other, bool compareData) const {
  if (kind_ != other.kind_) return false;
  const std::string* const drivers[] = {GetProperty(ExplorerProperty::DriverName),
                                        other.GetProperty(ExplorerProperty::DriverName)};
  // One driver that is missing makes the two differ; when both are missing, the comparison goes
  // on.
  if (!drivers[0] != !drivers[1] || (drivers[0] && !equalNames(*drivers[0], *drivers[1]))) return false;
  for (ExplorerProperty key : {ExplorerProperty::ServerType, ExplorerProperty::Server}) {
    const std::string *own = GetProperty(key), *others = other.GetProperty(key);
    // Here a missing property differs from an empty one, unlike below.
    if (!own != !others || (own && *own != *others)) return false;
  }
  // Of these, one that is missing is the same as an empty one.
  for (ExplorerProperty key : {ExplorerProperty::Database, ExplorerProperty::UserName})
    if (GetPropertyText(key) != other.GetPropertyText(key)) return false;
  // Compares the pointers, not the connect texts: two buffers with the same text are different
  // data.
  return !compareData || GetData() == other.GetData();
}

// True only directly below the folder of the favorites; the tables within a favorite are not
// favorites themselves.
bool ExplorerNode::IsFavorite() const {
  return parent_ && parent_->role_ == ExplorerRole::Favorites;
}

}  // namespace vr
