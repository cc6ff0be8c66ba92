/*
 * Builds rows for a report's fields and shows them as nodes of a tree control. BuildItems fills
 * the flat array `items_` as the listing demands, and Populate walks it in order, putting each
 * field below the latest heading or table. The nodes hold plain pointers to these rows, so the
 * tree must be emptied before the rows are replaced. ExpandItem later adds the columns of a single
 * table, first to the array and then to the tree.
 */
#include "designer/fields/field_tree_filler.h"

#include "designer/fields/database_caption.h"
#include "framework/base/text.h"
#include "platform/base/enum_size.h"
#include "platform/window/image_list.h"
#include "report/fields/field_definition.h"
#include "report/fields/field_manager.h"
#include "text_ids.h"

namespace vr {
namespace {

// Pictures of the resources, in the order of FieldPicture: the first is 1.
constexpr std::string_view kPictures[] = {"16721", "16722", "16723", "16724", "16740", "16741", "16742",
                                          "16743", "16744", "16745", "16746", "16731", "17239"};

using Builder = FieldListBuilder;

// Gives the builder's methods one signature, so that they fit into one table. A method that
// returns nothing counts as successful; the error code of any other is passed on.
template <auto append>
ErrorCode list(Builder& builder) {
  if constexpr (std::is_void_v<decltype((builder.*append)())>) {
    (builder.*append)();
    return 0;
  } else {
    return (builder.*append)();
  }
}

struct ListingManner {
  ErrorCode (*list)(Builder&);
  FieldListOptions options;
  bool onlyCubeFields = false;  // Of the caller's FieldListingOptions only `cubeFields` counts.
};

const ListingManner& mannerOf(FieldListing listing) {
  constexpr auto kAll = list<&Builder::BuildFieldListWithDatabase>;
  // The value of FieldListing is the index, so the rows must keep the order of the enumeration.
  // The assertion below notices a missing row, but not two that have changed places.
  static const ListingManner manners[] = {
      {list<&Builder::BuildFieldList>},
      {list<&Builder::AppendSummaryFieldItems>},
      {list<&Builder::AppendReportFieldItems>, {.restrict = true, .unused = true, .sqlExpressions = true}},
      {kAll},
      {list<&Builder::BuildRecordFieldList>},
      {kAll, {.restrict = true, .allowBeforeReading = true}},
      {kAll, {.restrict = true}, true},
      {kAll, {.excludeWhilePrinting = true}},
      {kAll, {.restrict = true}},
      {kAll, {.requireWhileReading = true}},
  };
  static_assert(std::size(manners) == enumSize<FieldListing>());
  return manners[size_t(listing)];
}

}  // namespace

// ---- The list

ErrorCode VFieldTreeFiller::BuildItems() {
  // The old rows go before anything can fail, so after an error the array is empty and not out of
  // date.
  items_.DeleteAll();
  if (!fields_ || listing_ > FieldListing::WhileReading) return QMSetError(error::notSupported);
  const ListingManner& manner = mannerOf(listing_);
  // The listing's own options are the start, and the caller's wishes are laid over this copy, as
  // the table is shared.
  FieldListOptions options = manner.options;
  options.memoAndBinary = options_.memoAndBinary && !manner.onlyCubeFields;
  options.groupNames = options_.groupNames && !manner.onlyCubeFields;
  options.parameters = options_.parameters && !manner.onlyCubeFields;
  options.cubeFields = options_.cubeFields;
  options.collapseTables = true;
  FieldList list;
  FieldListBuilder builder(*fields_, list, options);
  // The builder writes into `list`, and rows are made of it only after it has succeeded.
  if (auto e = manner.list(builder)) return e;
  // The choice about memos and binary fields is handed on, so that tables opened later show the
  // same types as this list.
  addFieldItems(items_, *fields_, list, options.memoAndBinary);
  return 0;
}

// ---- The tree

void VFieldTreeFiller::LoadImages(QMTreeCtrl& tree) {
  if (tree.SetImageListFromBitmap(nullptr) > 1) return;  // It has them already.
  // Nodes name their picture by the number of its FieldPicture, so the pictures must be added in
  // this order.
  for (std::string_view name : kPictures)
    if (std::optional<Bitmap> picture = LoadBitmap(name)) tree.SetImageListFromBitmap(&*picture);
}

// Meant for a tree without nodes: it deletes none, and BuildItems destroys the rows that older
// nodes would point to. Unlike FillTree it builds the rows anew whatever `keepItems` says.
ErrorCode VFieldTreeFiller::Fill(QMTreeCtrl& tree) {
  LoadImages(tree);
  if (auto e = BuildItems()) return e;
  return Populate(tree, false);
}

ErrorCode VFieldTreeFiller::FillTree(QMTreeCtrl& tree, bool sorted) {
  // Without a window this counts as success, and the rows are not built either.
  if (!tree.handle()) return 0;
  // The nodes go before BuildItems deletes the rows that they point to.
  tree.DeleteAllItems();
  // With `keepItems` the present rows are shown again, including columns that ExpandItem has
  // added. These stand behind their table in the array and so come below it again.
  if (!keepItems)
    if (auto e = BuildItems()) return e;
  // The error is held back until the tree has been told to redraw, because some nodes may already
  // have been inserted.
  const ErrorCode e = Populate(tree, sorted);
  tree.Invalidate();
  return e;
}

// Where the next item goes. A heading gets its node only when a field stands below it.
struct VFieldTreeFiller::Filling {
  QMTreeCtrl& tree;
  // `parent` is the node that the next field goes below, 0 for the top level. `database` is the
  // node that the next table goes below, as long as its database is the same.
  HTREEITEM parent = 0, database = 0;
  std::string databaseText;
  VFieldListItem* heading = nullptr;
  HTREEITEM firstDatabase = 0, firstTable = 0, firstHeading = 0, firstColumn = 0;
  std::vector<HTREEITEM> parents;
};

ErrorCode VFieldTreeFiller::Populate(QMTreeCtrl& tree, bool sorted) {
  Filling filling{tree};
  for (const auto& item : items_) {
    if (!Offers(*item)) continue;
    if (auto e = insert(filling, *item)) return e;
  }
  // Sorting waits until all nodes are there. It covers what stands below databases, tables and
  // headings; the top level keeps the order of the rows.
  if (sorted)
    for (HTREEITEM parent : filling.parents) tree.SortChildren(parent);
  if (!expandFirstNodes) return 0;
  // Only the first node of each sort is opened, the database before the table inside it.
  for (HTREEITEM first : {filling.firstDatabase, filling.firstTable, filling.firstHeading})
    if (first) tree.ExpandBranch(first, {});
  if (filling.firstHeading) tree.EnsureVisible(filling.firstHeading);
  if (filling.firstColumn) tree.SelectItem(filling.firstColumn);
  return 0;
}

ErrorCode VFieldTreeFiller::insert(Filling& filling, VFieldListItem& item) {
  if (item.IsTable()) return insertTable(filling, item);
  if (!item.IsFieldItem()) {
    // With the database's tables, the first heading stands for all of the report's fields.
    if (listing_ >= FieldListing::ReportFields && (filling.parent || filling.heading)) return 0;
    // The heading is only noted here. Of two headings in a row, the second replaces the first,
    // which then gets no node. A blank row ends a heading, so that fields behind it stand at the
    // top level. Clearing `parent` makes the next field create the new node.
    filling.heading = item.GetKind() == VFieldListItem::Kind::Blank ? nullptr : &item;
    filling.parent = 0;
    return 0;
  }
  // True for the first field below a heading only: insertHeading sets `parent`, and the fields
  // that follow use it.
  if (!filling.parent && filling.heading)
    if (auto e = insertHeading(filling)) return e;
  HTREEITEM node = 0;
  if (auto e = InsertFieldNode(filling.tree, filling.parent, item, &node)) return e;
  if (item.IsDatabaseField() && !filling.firstColumn) filling.firstColumn = node;
  return 0;
}

ErrorCode VFieldTreeFiller::insertHeading(Filling& filling) {
  const bool hasPicture = listing_ >= FieldListing::ReportFields;
  return insertParent(filling, 0, filling.heading->GetCaption(),
                      hasPicture ? FieldPicture::Heading : FieldPicture::None, *filling.heading,
                      filling.firstHeading);
}

// A table is compared only with the database of the table before it, without regard to case.
// Tables of databases A, A, B make two database nodes, but A, B, A would make three, so tables of
// one database should stand together.
ErrorCode VFieldTreeFiller::insertTable(Filling& filling, VFieldListItem& table) {
  const std::string database = GetDatabaseCaption(*fields_->GetDatabaseDefinition(), table.GetCaption());
  if (!filling.database || QMStrCmpI(database, filling.databaseText) != 0) {
    // No row stands for a database, so its node carries the row of its first table.
    if (auto e = insertParent(filling, 0, database, FieldPicture::Database, table, filling.firstDatabase))
      return e;
    // Kept now, because inserting the table moves `parent` on to the table's node.
    filling.database = filling.parent;
    filling.databaseText = database;
  }
  return insertParent(filling, filling.database, table.GetCaption(), FieldPicture::Table, table,
                      filling.firstTable);
}

// Besides inserting the node, this makes it the parent of what follows, notes it for sorting and,
// if `first` is still 0, remembers it there. `first` refers to a member of `filling`.
ErrorCode VFieldTreeFiller::insertParent(Filling& filling, HTREEITEM under, std::string_view text,
                                         FieldPicture picture, VFieldListItem& item, HTREEITEM& first) {
  filling.parent =
      filling.tree.InsertItem(text, under, 0, int(picture), true, reinterpret_cast<uintptr_t>(&item));
  if (!filling.parent) return QMSetError(error::memoryFull);
  filling.parents.push_back(filling.parent);
  if (!first) first = filling.parent;
  return 0;
}

ErrorCode VFieldTreeFiller::InsertFieldNode(QMTreeCtrl& tree, HTREEITEM parent, VFieldListItem& item,
                                            HTREEITEM* node) {
  const HTREEITEM inserted = tree.InsertItem(item.GetCaption(), parent, 0, int(pictureOf(item)), false,
                                             reinterpret_cast<uintptr_t>(&item));
  // The caller's node is set even on failure, and is then 0.
  if (node) *node = inserted;
  return inserted ? 0 : QMSetError(error::memoryFull);
}

ErrorCode VFieldTreeFiller::ExpandItem(QMTreeCtrl& tree, HTREEITEM node) {
  auto* table = reinterpret_cast<VFieldListItem*>(tree.GetItemData(node));
  // Nodes without a row, rows that are no tables and tables whose columns are there already are
  // left alone, so a second call adds nothing twice.
  if (!table || !table->IsTable() || table->AreChildrenAdded()) return 0;
  const int32_t position = items_.Find(table);
  // The row must belong to `items_`, since the new columns are put in behind its position there.
  if (position == kNotFound) return QMSetError(error::notSupported);
  int32_t added = 0;
  if (auto e = table->ToggleChildren(items_, position, /*indent=*/false, added)) return e;
  // The new rows stand directly behind the table: with position 4 and 3 added they are rows 5 to
  // 7. Those that Offers refuses stay in the array without a node.
  for (int32_t column = position + 1; column <= position + added; ++column) {
    if (!Offers(*items_[column])) continue;
    if (auto e = InsertFieldNode(tree, node, *items_[column])) return e;
  }
  return 0;
}

FieldPicture pictureOf(VFieldListItem& item) {
  // A column is recognised by its kind before GetField is called, since that could have a field
  // made just to choose a picture.
  if (item.IsDatabaseField()) return FieldPicture::DatabaseField;
  const RDFieldDefinition* field = item.GetField();
  // A row whose field is missing gets no picture, like a field of a kind not named here.
  switch (field ? field->GetStorageKind() : FieldKind::None) {
    case FieldKind::Database: return FieldPicture::DatabaseField;
    case FieldKind::Formula: return FieldPicture::Formula;
    case FieldKind::GroupName: return FieldPicture::GroupName;
    case FieldKind::Parameter: return FieldPicture::Parameter;
    case FieldKind::Summary: return FieldPicture::Summary;
    case FieldKind::RunningTotal: return FieldPicture::RunningTotal;
    case FieldKind::SQLExpression: return FieldPicture::SQLExpression;
    default: return FieldPicture::None;
  }
}

}  // namespace vr
