/*
 * Views a report, edits its subreport and views it again, once for each kind of edit. The second
 * view has to show the edit and yet use the records already read, which the test database's count
 * of rows proves. Between the views the formatters are reset and then the data source is prepared
 * again.
 */
#include "customers.h"
#include "report/bands/areas.h"
#include "report/definition/sort_field.h"
#include "report/sources/data_source_manager.h"

using namespace vr;

TEST_CASE("A subreport that is edited after it was viewed shows as it is now, from the records that it has") {
  const struct {
    std::string what;
    void (*edit)(Customers&, RDReportDefinition& lines);
    std::string pages;
  } cases[] = {
      {"nothing", [](Customers&, RDReportDefinition&) {}, "Ana a1 a2 a3 Bo b1"},
      {"another order",
       [](Customers& book, RDReportDefinition& lines) {
         lines.SetRecordSortField(
             0, std::make_unique<RDSortField>(&book.field(lines, "O.Item"), vrDescendingOrder));
       },
       "Ana a3 a2 a1 Bo b1"},
      {"a selection",
       [](Customers&, RDReportDefinition& lines) {
         // link() has put its condition in the record selection formula, so this one goes into the
         // supplementary formula. Replacing the other would let each customer show the orders of
         // all.
         must(lines.SetSelectionFormula(*lines.GetSupplementarySelectionFormula(), "{O.Item} <> 'a2'",
                                        FLSyntax::Vantrel));
       },
       "Ana a1 a3 Bo b1"},
      {"a group",
       [](Customers& book, RDReportDefinition& lines) {
         auto& group = lines.InsertGroupAreaPair(std::make_unique<RDGroupAreaPair>(0, &lines));
         group.SetGroupCondition(RDGroupOptions(&book.field(lines, "O.Item"), 0, vrDescendingOrder));
         // Without height the group sections add no lines, so the order of the items is all that
         // changes.
         for (RDSection* section : lines.GetSections())
           if (section->GetAreaKind() == AreaKind::Group) section->SetHeight(0);
       },
       "Ana a3 a2 a1 Bo b1"},
  };
  for (auto& c : cases) {
    CAPTURE(c.what);
    Customers book({{"Ana", 3}, {"Bo", 1}});
    book.read();
    RDReportDefinition& lines = *book.subreport->GetSubreportDefinition();
    uint32_t& rowsRead = TestDatabase(lines.GetDatabaseDefinition()).server().rowsRead;
    // This refers to the server's own count. It is cleared after the first view, so that it holds
    // what is read from here on.
    rowsRead = 0;
    c.edit(book, lines);
    book.report.document().ResetFormatters(true);
    DSDataSourceBase* source = book.report.document().GetDataSourceManager()->GetDataSourceAt(0);
    must(book.report.document().GetDataSourceManager()->PrepareDataSources(source, {}));
    CHECK(book.read() == c.pages);
    CHECK(rowsRead == 0);
  }
}
