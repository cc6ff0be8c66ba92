// Fills a tree with the fields that a report offers: its databases with their tables and columns, and groups
// of its own fields. A table gets its columns when the user opens it. Each node's data is its VFieldListItem.
//
//   VFieldTreeFiller filler_{FieldListing::All, {.parameters = true}};
//   VSimpleTree tree_{filler_};
//   filler_.SetReport(fields);                   // before the tree is created
#pragma once
#include <functional>

#include "designer/controls/simple_tree.h"
#include "designer/fields/field_list_item.h"

namespace vr {

// What the tree lists. A table in field_tree_filler.cpp has a row for each, in this order.
enum class FieldListing : uint32_t {
  Tables,                // the database's columns alone
  Summaries,             // under their groups
  ReportFields,          // what the report has and can be used while records are read
  All,                   // the report's fields, and the database's
  ReportAndUsedColumns,  // the report's fields and summaries
  SortFields,            // all that records can be sorted by
  RecordFields,          // all that has a value for each record
  BeforePrinting,        // without what is only known while printing
  GridFields,            // for cross-tabs
  WhileReading,          // with formulas only if they are evaluated while records are read
};

struct FieldListingOptions {
  bool memoAndBinary = false, groupNames = false, parameters = false, cubeFields = false;
};

// The pictures of its nodes, as numbers of the tree's images. Behind each of the first three lies its ticked
// form (member_tree.h).
enum class FieldPicture : int {
  None = -1,
  Database = 1,
  Table = 3,
  DatabaseField = 5,
  Formula = 7,
  GroupName,
  Parameter,
  Summary,
  RunningTotal,
  Heading,
  SQLExpression,
};
FieldPicture pictureOf(VFieldListItem&);

class VFieldTreeFiller : public VSimpleTreeOwner {
 public:
  using Filter = std::function<bool(VFieldListItem&)>;

  VFieldTreeFiller(FieldListing listing, const FieldListingOptions& options = {})
      : listing_(listing), options_(options) {}

  void SetReport(RDFieldManager* fields) { fields_ = fields; }
  void SetFilter(Filter offers) { offers_ = std::move(offers); }  // What it refuses gets no node.
  bool keepItems = false;        // FillTree shows the present items instead of listing anew.
  bool expandFirstNodes = true;  // After filling, the first table is open and its first column selected.

  FieldItems& GetItems() { return items_; }

  ErrorCode Fill(QMTreeCtrl&);                   // an empty tree
  ErrorCode FillTree(QMTreeCtrl&, bool sorted);  // in place of what it shows
  ErrorCode ExpandItem(QMTreeCtrl&, HTREEITEM);  // gives a table its columns
  static void LoadImages(QMTreeCtrl&);           // for nodes of the owner's, too
  ErrorCode BuildItems();
  virtual ErrorCode Populate(QMTreeCtrl&, bool sorted);
  ErrorCode InsertFieldNode(QMTreeCtrl&, HTREEITEM parent, VFieldListItem&, HTREEITEM* node = nullptr);

  ErrorCode FillRoot(VSimpleTree& tree) override { return Fill(tree); }
  ErrorCode FillChildren(VSimpleTree& tree, HTREEITEM node) override { return ExpandItem(tree, node); }

 protected:
  bool Offers(VFieldListItem& item) const { return !offers_ || offers_(item); }

 private:
  struct Filling;
  ErrorCode insert(Filling&, VFieldListItem&);
  ErrorCode insertHeading(Filling&);
  ErrorCode insertTable(Filling&, VFieldListItem&);
  ErrorCode insertParent(Filling&, HTREEITEM under, std::string_view text, FieldPicture, VFieldListItem&,
                         HTREEITEM& first);

  FieldListing listing_;
  FieldListingOptions options_;
  RDFieldManager* fields_ = nullptr;
  Filter offers_;
  FieldItems items_;
};

}  // namespace vr
