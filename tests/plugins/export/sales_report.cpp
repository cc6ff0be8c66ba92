/*
 * Fills a SQLite table with values that are awkward to export, such as quotes, a leading equals
 * sign, line breaks and nulls, and builds a bare report on it. The constructor adds the table to
 * the definition first, because the fields are then shown by their table's name.
 */
#include "sales_report.h"

#include "support/orders_report.h"

namespace vr {
namespace {

constexpr char kSales[] = R"(
  CREATE TABLE Sales (Id INTEGER, Region VARCHAR(10), Customer VARCHAR(60), Amount DOUBLE, Day DATE,
                      Stamp TIMESTAMP, Note TEXT);
  INSERT INTO Sales VALUES
    (1, 'North', 'Smith, "Joe"', 12.5, '2026-01-31', '2026-01-31 08:05:09', 'two' || char(13, 10) || 'lines'),
    (2, 'North', '=1+1', -0.07, '1999-12-01', '1999-12-01 23:59:59', '<&{\'),
    (3, 'South', 'Ωmega Łódź', 1234567.891, NULL, NULL, NULL),
    (4, 'South', 'O''Hara; tab' || char(9) || 'here', NULL, '2026-02-28', '2026-02-28 00:00:00', 'plain'))";

}  // namespace

SalesReport::SalesReport() : KeptReport(Bare{}), sales(BackEnd::Sqlite, kSales) {
  addOrdersTables(definition().GetDatabaseDefinition(), {sales.server()}, {"Sales"});
  for (const char* name :
       {"Sales.Id", "Sales.Customer", "Sales.Amount", "Sales.Day", "Sales.Stamp", "Sales.Note"})
    show(name);
}

void SalesReport::formatField(uint32_t position, const std::function<void(RDFieldFormat&)>& change) {
  // The cast is unchecked, so the position must be that of a field. The change works on a copy,
  // which is then set back.
  auto& field = static_cast<RDFieldObject&>(*details().GetObjects()[position]);
  RDFieldFormat format = *field.GetFieldFormat();
  format.common.edit().useSystemDefaults = false;
  change(format);
  must(field.SetFieldFormat(format));
}

}  // namespace vr
