// A report over the orders of a shop, in the window of its design host.
#pragma once
#include "client/DReport.h"
#include "client/Report.h"
#include "platform/window/window.h"
#include "report/document/report_template.h"
#include "support/handles.h"
#include "support/orders_shop.h"

namespace vr {

// Gives the database cases their reports: an empty one from the template, or a shop's report shown
// by a design host with a parent window for its dialogs.
inline Kept<RDReportDocument> emptyReport() {
  Kept<RDReportDocument> document = RDReportDocTemplate::GetInstance().CreateNewDocument();
  REQUIRE(document->OnNewDocument());
  return document;
}

struct HostedShop : OrdersShop {
  enum Tables { NoTables, OrdersAndCustomers };
  // NoTables is 0, so any other value takes the report with tables. The modified flag is cleared
  // last, so that a case sees only its own changes.
  explicit HostedShop(Tables tables = NoTables) : document(tables ? newReport() : emptyReport()) {
    REQUIRE(window.Create(nullptr, {0, 0, 200, 200}, 0));
    parent = int32_t(window.handle());
    document->SetModified(false);
  }

  DBDatabaseDefinition& definition() const {
    return document->GetReportDefinition()->GetDatabaseDefinition();
  }
  std::string tables() const {
    std::string names, alias;
    for (uint16_t i = 0; i < definition().GetTableCount(); ++i) {
      must(definition().GetTableAlias(i, alias));
      names += alias + ' ';
    }
    return names;
  }

  CWnd window;
  Kept<RDReportDocument> document;
  // Both handles are made from the document, which must therefore be declared before them: members
  // are built in the order of their declaration.
  client::DReport design = handleOf<client::DReport>(*document);
  client::Report report = handleOf<client::Report>(*document);
  int32_t parent = 0;
};

}  // namespace vr
