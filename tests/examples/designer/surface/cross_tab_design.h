// A surface over a report with a cross-tab in its header.
#pragma once
#include "client/CrossTabGroups.h"
#include "client/CrossTabObject.h"
#include "client/ObjectSummaryFieldDefinitions.h"
#include "examples/designer/surface/shown_design.h"
#include "support/handles.h"
#include "support/test_report.h"

struct CrossTabDesign {
  TestReport test;
  const client::Report report = handleOf<client::Report>(test.document());
  const client::CrossTabObject grid = report.Sections()["RH"].AddCrossTabObject(0, 0);
  std::optional<ShownDesign> design;

  CrossTabDesign() {
    test.onChange = [this](int32_t code, QMChangeData* notice) {  // The test's document has no views.
      test.document().RDReportDocument::UpdateAllViews(nullptr, code, notice);
    };
    grid.RowGroups().Add("{Customers.Country}");
    grid.SummaryFields().Add("{Orders.Amount}");
    design.emplace(report);
  }
  Rect cells() { return *design->surface.find(grid.Name()); }
  ReportObject clickLastCell() {
    clickMouse(design->surface, {cells().right - 20, cells().bottom - 10});
    const ReportObject cell = design->surface.selection.only();
    REQUIRE(cell);
    return cell;
  }
};
