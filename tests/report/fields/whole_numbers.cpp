/*
 * Checks which type decides how a number is shown: Int32s for whole numbers, Number otherwise. The
 * first test marks a column as whole while the report is open, the second gets its columns through
 * an attached dictionary.
 */
#include "report/fields/whole_numbers.h"

#include "database/access/tables/choose_tables.h"
#include "database/drivers/whole_numbers_api.h"
#include "manager_tools.h"
#include "support/dictionary_maker.h"
#include "support/kept_report.h"

using namespace vr;

TEST_CASE("A column of whole numbers, its totals and parameters are shown without decimals") {
  TestReport report;
  RDFieldDefinition& discount = report.field("Orders.Discount");
  REQUIRE(discount.GetValueType() == FieldType::Number);
  CHECK(formatTypeOf(discount) == FieldType::Number);
  CHECK(formatTypeOf(report.summary(discount)) == FieldType::Number);

  // The discount reference stays in use across the change, so the new format type must come from
  // the changed column and not from an earlier answer.
  report.database().changeColumn(
      "Orders.Discount", [](FieldDescription& column) { column.driverWord2 = kColumnOfWholeNumbers; });
  CHECK(formatTypeOf(discount) == FieldType::Int32s);
  CHECK(formatTypeOf(report.addParameter("Least", FieldType::Number)) == FieldType::Int32s);
  // Division can leave a fraction, so the formula stays a Number although its only field is whole.
  const FieldReference half(nullptr, &report.addFormula("Half", "{Orders.Discount} / 2"));
  CHECK(formatTypeOf(*half) == FieldType::Number);
  // Sum and maximum of whole numbers are whole, but an average need not be: 1 and 2 give 1.5.
  const std::pair<VRSummaryType, FieldType> totals[] = {
      {vrSTSum, FieldType::Int32s},     {vrSTMaximum, FieldType::Int32s}, {vrSTCount, FieldType::Int32s},
      {vrSTAverage, FieldType::Number}, {vrSTDMedian, FieldType::Number},
  };
  for (const auto& [operation, type] : totals) {
    CAPTURE(int(operation));
    CHECK(formatTypeOf(report.summary(discount, 0, operation)) == type);
    CHECK(formatTypeOfTotal(operation, discount) == type);
  }
}

TEST_CASE("So is such a column under the name that a dictionary gives it") {
  ShopDictionary shop;
  shop.write();
  KeptReport report{KeptReport::Bare()};
  must(DBAttachDocumentFile(report.definition().GetDatabaseDefinition().GetOpenedDatabase(), shop.path));
  CHECK(formatTypeOf(report.field("Bookings.Number")) == FieldType::Int32s);
  CHECK(formatTypeOf(report.field("Bookings.Total")) == FieldType::Number);
}
