// A report over a SQLite file with one table, and the analysis of its level ranges.
//
//   T   I a number   S a text   D a date   M a moment   B a flag
#pragma once
#include "engine/analysis/report_analysis.h"
#include "engine/analysis/server_work.h"
#include "report/bands/layout_edits.h"
#include "report/definition/formatted_report.h"
#include "report/definition/sort_field.h"
#include "report/objects/field_object.h"
#include "support/linked_tables.h"
#include "support/sample_database.h"
#include "support/test_report.h"

namespace vr {

// Members are built in the order of their declaration: the database before the tables that the
// constructor links to it, and the view before the analysis that refers to it. Keep that order
// when a member is added.
struct ServedReport : TestReport {
  ServedReport() {
    // Drops the tables that the base report brings, so that T is the only one.
    database().setTables({});
    tables.addServerTable("T", sqliteLogOn(server.server()), "t");
    definition().SetPerformGroupingOnServer(true);
  }

  RDFieldDefinition& show(RDFieldDefinition& field, AreaKind area = AreaKind::Detail, uint16_t group = 0,
                          bool inHeader = true) {
    RDSection& section = *definition().GetSection(area, 0, group, inHeader);
    InsertObject(definition(), std::make_unique<RDFieldObject>(&section, &field, nullptr), section,
                 {0, 0, 900, 200});
    return field;
  }
  void sortBy(std::string_view name, VRSortDirection direction = vrAscendingOrder) {
    // Appends at the end, so of two calls the first gives the leading sort key and the second only
    // orders its ties.
    definition().SetRecordSortField(definition().GetRecordSortFields().GetSize(),
                                    std::make_unique<RDSortField>(&field(name), direction));
  }
  void select(std::string condition) {
    must(definition().SetSelectionFormula(*definition().GetRecordSelectionFormula(), std::move(condition),
                                          FLSyntax::Vantrel));
  }

  // Down to this level, by default to the details.
  DSReportAnalysis& analyse(uint16_t lastLevel = kNoIndex) {
    // Level 0 is the report and each group adds one, so with two groups the details are level 3; a
    // greater level is cut to that.
    const uint16_t details = definition().GetNumberOfGroups() + 1, last = std::min(lastLevel, details);
    // Formulas are compiled before the view is built, and the range is set before the analysis
    // runs. Each call works on the same analysis object, so a result must be read before the next
    // call.
    must(definition().CompileSelectionFormulas());
    must(view->Build({0, last, last == details, true}));
    analysis->SetGroupRange({0, last}, last == details);
    must(analysis->Analyse({}));
    return *analysis;
  }
  ServerWork describe(DSReportAnalysis& of, DSDataSourceBase* source = nullptr) {
    ServerWork work;
    must(DescribeServerWork(of, source, work));
    return work;
  }

  const SampleDatabase server{BackEnd::Sqlite,
                              "CREATE TABLE t(I integer, S varchar(9), D date, M timestamp, B boolean)"};
  LinkedTables tables{definition().GetDatabaseDefinition()};
  Ref<RDFormattedReport> view = makeRef<RDFormattedReport>(definition());
  Ref<DSReportAnalysis> analysis = makeRef<DSReportAnalysis>(*view);
};

}  // namespace vr
