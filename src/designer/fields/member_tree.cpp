/*
 * Fills a tree with report fields and the members of dimensions, ticks its nodes, and tells
 * whether listed columns come from several tables. Populate makes a node for each dimension and
 * puts its members below it. The functions for check marks reach the row behind a node through the
 * node's data, and keep the row's isChecked and the node's picture in step. The rows must
 * therefore live as long as the nodes that point to them. The two functions that compare tables
 * work on the texts of child nodes, and tick through CheckTreeItem.
 */
#include "designer/fields/member_tree.h"

#include <algorithm>

#include "designer/fields/database_caption.h"
#include "designer/fields/database_items.h"
#include "framework/app/message.h"
#include "report/fields/database_field.h"
#include "text_ids.h"

namespace vr {
namespace {

// The pictures before this one have a ticked form, which lies behind them.
constexpr int kFirstWithoutMark = int(FieldPicture::Formula);

// Where the name of a formula that stands for a member goes on behind its dimension. 0: it stands for none.
size_t memberIn(const std::string& formula) {
  // For "Region.North" the dot is at 6 and the answer is 7, so the dimension is the first 6
  // characters. A name that begins with a dot stands for no member.
  const size_t dot = formula.find('.');
  return dot == std::string::npos || dot == 0 ? 0 : dot + 1;
}

// Every node passed here must carry a VFieldListItem as its data, as there is no test for null.
VFieldListItem& rowOf(const QMTreeCtrl& tree, HTREEITEM item) {
  return *reinterpret_cast<VFieldListItem*>(tree.GetItemData(item));
}

bool canBeChecked(const VFieldListItem& row) {
  return row.IsFieldItem() || row.IsContainer();
}

// The siblings are gathered before the caller works on them. Without a first item the answer is
// empty, which ends the recursion of the check marks at nodes without children.
std::vector<HTREEITEM> itemsFrom(const QMTreeCtrl& tree, HTREEITEM first) {
  std::vector<HTREEITEM> items;
  for (HTREEITEM item = first; item; item = tree.GetNextSiblingItem(item)) items.push_back(item);
  return items;
}

std::vector<HTREEITEM> tablesOf(const QMTreeCtrl& tree) {
  const HTREEITEM root = tree.GetRootItem();
  // The root item is the first node at the top level and is left out; an empty tree gives no
  // tables.
  std::vector<HTREEITEM> tables = itemsFrom(tree, root ? tree.GetNextSiblingItem(root) : 0);
  std::erase_if(tables, [&](HTREEITEM item) { return !canBeChecked(rowOf(tree, item)); });
  return tables;
}

// The members before the groups that collect all others.
std::vector<HTREEITEM> membersOf(const QMTreeCtrl& tree, HTREEITEM table) {
  std::vector<HTREEITEM> members = itemsFrom(tree, tree.GetChildItem(table));
  const std::string others = resourceText(textId::otherGroups), all = resourceText(textId::allOtherGroups);
  const auto end = std::ranges::find_if(members, [&](HTREEITEM member) {
    const std::string text = tree.GetItemText(member);
    return text == others || text == all;
  });
  // Everything from the first such group on is cut off, so the answer depends on the order of the
  // nodes. Without such a group nothing is cut.
  members.erase(end, members.end());
  return members;
}

std::vector<std::string> textsOf(const QMTreeCtrl& tree, const std::vector<HTREEITEM>& items) {
  std::vector<std::string> texts;
  for (HTREEITEM item : items) texts.push_back(tree.GetItemText(item));
  return texts;
}

bool contains(const std::vector<std::string>& texts, const std::string& text) {
  return std::ranges::find(texts, text) != texts.end();
}

void checkAndOpen(QMTreeCtrl& tree, HTREEITEM item) {
  CheckTreeItem(tree, item);
  tree.ExpandBranch(item, {});
}

// The database and the table of a column. Empty: the row is none.
std::string sourceOf(VFieldListItem& row, const DBDatabaseDefinition& database) {
  std::string table;
  if (const auto* column = dynamic_cast<VDBFieldItem*>(&row))
    table = column->GetColumn().tableAlias;
  else if (const auto* field = dynamic_cast<RDDatabaseFieldDefinition*>(row.GetField(false)))
    table = field->GetTableAlias();
  // The caption keeps tables of the same alias in two databases apart. A table "Orders" under the
  // caption "Sales" gives "Sales", a line break and "Orders".
  const std::string caption = table.empty() ? table : GetDatabaseCaption(database, table);
  return caption.empty() ? caption : caption + "\n" + table;
}

}  // namespace

// ---- The tree of members

OLAPDBFieldItem::OLAPDBFieldItem(std::string text, RDFormulaFieldDefinition& member)
    : VFieldListItem(Kind::DatabaseField, std::move(text), Place::Cube),
      member_(nullptr, &member, CountedAs::Nothing) {}

// A dimension has no field, and so its type is unknown.
FieldType OLAPDBFieldItem::GetValueType() {
  return member_ ? member_->GetValueType() : FieldType::Unknown;
}

// Takes the rows in the order of the items and ignores the wish for sorting. Dimensions and
// members get rows of their own in members_, whereas other fields use the rows of GetItems.
ErrorCode VMemberFieldTreeFiller::Populate(QMTreeCtrl& tree, bool) {
  // This destroys the rows of the previous filling, so nodes that still point to them must not be
  // read any more.
  members_.DeleteAll();
  HTREEITEM folder = 0, dimensionNode = 0, firstMember = 0;
  std::string dimension;
  const auto insert = [&](HTREEITEM parent, VFieldListItem& row, FieldPicture picture) {
    // Nodes start with the unticked picture, so a mark left on a row that is shown again has to
    // go.
    row.isChecked = false;
    return tree.InsertItem(row.GetCaption(), parent, 0, int(picture), false,
                           reinterpret_cast<uintptr_t>(&row));
  };
  for (const auto& row : GetItems()) {
    if (row->IsTable()) break;  // The database's tables stand behind the report's fields.
    if (row->GetKind() == VFieldListItem::Kind::ReportFieldsHeading)
      folder = insert(0, *row, FieldPicture::Heading);
    // A row that the filter refuses has its field taken as null and gets no node.
    RDFieldDefinition* field = row->IsFieldItem() && Offers(*row) ? row->GetField() : nullptr;
    if (!field) continue;
    const std::string& name = field->GetName();
    const size_t member = field->IsFormulaField() ? memberIn(name) : 0;
    if (!member) {
      insert(folder, *row, pictureOf(*row));
      continue;
    }
    // Only the dimension named last is compared. "Region.North", "Region.South" and "Product.Toys"
    // give two nodes, but a further "Region.East" behind them would give a second node for Region.
    // A plain field in between does not end a dimension.
    if (!dimensionNode || name.substr(0, member - 1) != dimension) {
      dimension = name.substr(0, member - 1);
      dimensionNode =
          insert(folder, members_.Add(std::make_unique<OLAPDBFieldItem>(dimension)), FieldPicture::Table);
    }
    // A member is shown with its whole name, but that of a filter, "Filter.Product.Toys", without the first
    // part.
    const bool isFilter = name.find("Filter.") != std::string::npos;
    // The cast holds because memberIn is asked only for formula fields, and other fields have been
    // dealt with above.
    auto item = std::make_unique<OLAPDBFieldItem>(isFilter ? name.substr(member) : name,
                                                  static_cast<RDFormulaFieldDefinition&>(*field));
    item->isOfOthers = dimension == resourceText(textId::otherGroups);
    item->isOfAllOthers = dimension == resourceText(textId::allOtherGroups);
    const HTREEITEM node = insert(dimensionNode, members_.Add(std::move(item)), FieldPicture::DatabaseField);
    if (!firstMember) firstMember = node;
  }
  if (firstMember) tree.SelectItem(firstMember);
  if (folder) tree.ExpandBranch(folder, {.recursive = true});
  // This comes last, so that the heading is in view even after the selection of a member has
  // scrolled the tree.
  if (folder) tree.EnsureVisible(folder);
  return 0;
}

// ---- Check marks

void CheckTreeItem(QMTreeCtrl& tree, HTREEITEM item) {
  VFieldListItem& row = rowOf(tree, item);
  const int picture = tree.GetItemCheck(item);
  // The ticked picture is the next number: 5 becomes 6, while a formula's 7 stays. Without the
  // test of isChecked, a table ticked twice would go from 4 to 5 and look like a database field.
  if (!row.isChecked && picture < kFirstWithoutMark - 1) tree.SetItemCheck(item, picture + 1);
  row.isChecked = true;
  // The children are visited even if the item was ticked already, so ticking it again completes
  // its branch.
  for (HTREEITEM child : itemsFrom(tree, tree.GetChildItem(item))) CheckTreeItem(tree, child);
}

void UncheckTreeItems(QMTreeCtrl& tree, HTREEITEM item) {
  if (!item) {
    for (HTREEITEM top : itemsFrom(tree, tree.GetRootItem())) UncheckTreeItems(tree, top);
    return;
  }
  VFieldListItem& row = rowOf(tree, item);
  const int picture = tree.GetItemCheck(item);
  // The limit is one higher than for ticking, because 6 is a ticked picture too and has to go back
  // to 5.
  if (row.isChecked && picture < kFirstWithoutMark) tree.SetItemCheck(item, picture - 1);
  row.isChecked = false;
  for (HTREEITEM child : itemsFrom(tree, tree.GetChildItem(item))) UncheckTreeItems(tree, child);
}

void CheckIncompleteItems(QMTreeCtrl& tree, std::span<const std::string> names) {
  for (HTREEITEM table : tablesOf(tree)) {
    const std::vector<std::string> columns = textsOf(tree, itemsFrom(tree, tree.GetChildItem(table)));
    const bool complete = std::ranges::all_of(names, [&](auto& name) { return contains(columns, name); });
    // A table without child nodes is ticked even if no names are given, when all_of alone would
    // call it complete.
    if (columns.empty() || !complete) checkAndOpen(tree, table);
  }
}

void CheckMembersNotListed(QMTreeCtrl& tree, std::span<const std::string> tables) {
  const std::vector<HTREEITEM> all = tablesOf(tree);
  const auto isNamed = [&](const std::string& name) {
    return [&](HTREEITEM table) {
      return rowOf(tree, table).GetCaption() == name;
    };
  };
  for (const std::string& name : tables) {
    const auto named = std::ranges::find_if(all, isNamed(name));
    // A name that no table has gives an empty list, so all members of the tables are ticked for
    // it.
    const std::vector<std::string> listed =
        named == all.end() ? std::vector<std::string>() : textsOf(tree, membersOf(tree, *named));
    for (HTREEITEM table : all)
      if (!isNamed(name)(table))
        for (HTREEITEM member : membersOf(tree, table))
          if (!contains(listed, tree.GetItemText(member))) checkAndOpen(tree, member);
  }
}

// ---- Sources

bool HasMultipleSources(const FieldItems& rows, const DBDatabaseDefinition& database) {
  // Counts changes of source, not different sources. Orders, Orders, Customers gives 2, and
  // Orders, Customers, Orders gives 3; for the answer it matters only whether there is more than
  // one.
  int sources = 0;
  std::string last, before;  // the source named last, and that of the row before
  for (const auto& row : rows) {
    const std::string source = sourceOf(*row, database);
    if (!source.empty() && source != last) {
      ++sources;
      last = source;
    }
    // Passing false asks for the field without having one created, so the test leaves the rows as
    // they are.
    const RDFieldDefinition* field = row->IsReportField() ? row->GetField(false) : nullptr;
    if (!before.empty() && field && field->IsFormulaField() && !memberIn(field->GetName())) return false;
    // Rows that are no columns set this to empty, so a formula ends the search only directly
    // behind a column.
    before = source;
  }
  return sources > 1;
}

}  // namespace vr
