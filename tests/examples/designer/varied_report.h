// A report on orders that has something of each kind.
#pragma once
#include <string>

#include "client/Application.h"
#include "client/BoxObject.h"
#include "client/CrossTabGroup.h"
#include "client/CrossTabGroups.h"
#include "client/CrossTabObject.h"
#include "client/Database.h"
#include "client/DatabaseFieldDefinition.h"
#include "client/DatabaseFieldDefinitions.h"
#include "client/DatabaseTable.h"
#include "client/DatabaseTables.h"
#include "client/FieldDefinitions.h"
#include "client/FieldObject.h"
#include "client/GraphObject.h"
#include "client/LineObject.h"
#include "client/ObjectSummaryFieldDefinitions.h"
#include "client/ReportObjects.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/SubreportObject.h"
#include "client/TableLinks.h"
#include "client/TextObject.h"
#include "support/orders_database.h"

namespace vr {

// FOLDER/varied.rpt, over FOLDER/orders.db
inline void saveVariedReport(const std::string& folder) {
  SqliteDatabase database(folder + "/orders.db");
  generateOrders(database, 40);
  const client::Report report = client::Application::create().NewReport();
  const client::DatabaseTables tables = report.Database().Tables();
  tables.Add("Orders", {}, {}, {}, "XQSODBC.DLL", folder + "/orders.db");
  tables.Add("Customers", {}, {}, {}, "XQSODBC.DLL", folder + "/orders.db");
  report.Database().Links().Add(tables[1], tables[2], "{Orders.customer}", "{Customers.id}", vrJTEqual,
                                vrLTLookupParallel, false, -1);
  report.AddGroup(0, tables[2].Fields().GetItemByName("country"), vrGCAnyValue, vrAscendingOrder);
  report.AddGroup(1, tables[2].Fields().GetItemByName("name"), vrGCAnyValue, vrAscendingOrder);
  const client::Section details = report.Sections()["D"], footer = report.Sections()["RF"];
  details.AddFieldObject("{Orders.quantity}", 0, 0);
  details.AddFieldObject("{Orders.quantity}", 1500, 0);
  details.AddTextObject("A text", 3000, 0).as<client::ReportObject>().setWidth(5000);
  int32_t left = 6000;
  for (const VRFieldValueType type :
       {vrStringField, vrBooleanField, vrDateField, vrTimeField, vrDateTimeField})
    details.AddUnboundFieldObject(type, left += 300, 0);
  details.AddLineObject(4500, 0, 4800, 0);
  details.AddBoxObject(5000, 0, 5500, 100);
  report.Sections()["GF1"].AddSummaryFieldObject("{Orders.quantity}", vrSTSum, 0, 0);
  const client::CrossTabObject sales = footer.AddCrossTabObject(0, 0);
  sales.RowGroups().Add("{Customers.country}");
  sales.SummaryFields().Add("{Orders.quantity}");
  const client::GraphObject chart = footer.AddGraphObject(vrDetailGraph, 0, 1500);
  for (const char* field : {"{Customers.country}", "{Customers.name}"}) chart.ConditionFields().Add(field);
  chart.SummaryFields().Add("{Orders.quantity}");
  footer.AddSubreportObject("Sub", 0, 6000);
  report.Save(folder + "/varied.rpt");
}

}  // namespace vr
