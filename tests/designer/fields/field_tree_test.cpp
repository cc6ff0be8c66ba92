// The trees and lists of fields, over the orders of a SQLite file.
#include "designer/fields/field_tree_filler.h"

#include "designer/fields/field_combo_box.h"
#include "designer/fields/field_list_box.h"
#include "report/fields/parameter_field.h"
#include "support/dialog_look.h"
#include "support/folder.h"
#include "support/orders_database.h"
#include "support/orders_report.h"
#include "support/stage.h"
#include "support/test_report.h"

using namespace vr;

namespace {

struct Orders {
  Orders() {
    saveOrdersReport({folder / "orders.db"}, folder / "orders.rpt");
    report.emplace(folder / "orders.rpt");
    RDFormulaFieldDefinition* formula = nullptr;
    must(fields().AddFormulaField("Discounted", {}, formula));
    RDPromptingVarFieldDefinition* parameter = nullptr;
    must(fields().AddParameterField("Since", FieldType::Date, {}, parameter));
    RDSQLExpressionFieldDefinition* expression = nullptr;
    must(fields().GetSQLExpressionField("Capitals", expression));
  }
  RDFieldManager& fields() { return report->document().GetReportDefinition()->GetFieldManager(); }

  TestFolder folder;
  SqliteDatabase database = [this] {
    SqliteDatabase orders(folder / "orders.db");
    generateOrders(orders, 60);
    return orders;
  }();
  std::optional<OpenReport> report;
};

// One line a node, with its picture, below its parent.
std::string nodesOf(const QMTreeCtrl& tree, HTREEITEM first, int level = 0) {
  std::string lines;
  for (HTREEITEM node = first; node; node = tree.GetNextSiblingItem(node))
    lines += std::string(size_t(level) * 2, ' ') + std::to_string(tree.GetItemCheck(node)) + " " +
             tree.GetItemText(node) + "\n" + nodesOf(tree, tree.GetChildItem(node), level + 1);
  return lines;
}

}  // namespace

TEST_CASE("A field tree shows the report's fields and the tables of its database") {
  Orders orders;
  Stage stage("list 99 200x260\n  button 1 \"OK\"");
  stage.open();
  VFieldTreeFiller filler(FieldListing::All, {.groupNames = true, .parameters = true});
  filler.SetReport(&orders.fields());
  VSimpleTree tree(filler);
  REQUIRE(tree.Create(WS_CHILD | WS_VISIBLE | TVS_HASBUTTONS | TVS_LINESATROOT | TVS_HASLINES,
                      {8, 8, 390, 480}, &stage, kTested));
  MESSAGE(nodesOf(tree, tree.GetRootItem()));
  writeLook(stage, "field-tree");
}
