/*
 * Designs the orders report band by band, and attaches a handler that colours its large amounts.
 * designOrdersReport starts from an empty report with the tables and {@Amount}, adds the
 * parameter, the alert and two groups, country and customer, and only then fills the bands, since
 * the group bands exist only once the groups do. The columns in kColumns give headings, details,
 * totals and the subreport their common edges. markLargeAmounts can work on a report opened later
 * from the saved design, because it finds its field by the name that addDetails gave it.
 */
#include "orders/orders_report.h"

#include "client/Area.h"
#include "client/Areas.h"
#include "client/BlobFieldObject.h"
#include "client/LineObject.h"
#include "client/ReportAlerts.h"
#include "client/Section.h"
#include "client/SubreportLinks.h"
#include "client/SubreportObject.h"
#include "client/TextObject.h"
#include "client/VROleObject.h"
#include "orders/report_parts.h"

namespace vr {

using namespace client;

namespace {

// Lengths are twips.
constexpr uint32_t kRed = 0x0000C8;  // blue, green, red
constexpr char kTitle[] = "Orders by country and customer", kAmount[] = "Amount";
// Both the alert and the red colour begin at this amount itself. Five wheel sets at 199.90 make
// 999.50 and stay below; six make 1199.40 and count as large.
constexpr int kLargeAmount = 1000;

struct Column {
  const char *heading, *field;
  int32_t left, right;
  VRAlignment alignment;
};
constexpr Column kColumns[] = {
    {"Order", "{Orders.id}", 300, 1200, vrRightAlign},
    {"Date", "{Orders.day}", 1500, 2900, vrLeftAlign},
    {"Product", "{Orders.product}", 3000, 5400, vrLeftAlign},
    {"Quantity", "{Orders.quantity}", 5500, 6700, vrRightAlign},
    {"Price", "{Orders.price}", 6800, 8300, vrRightAlign},
    {kAmount, "{@Amount}", 8400, 10300, vrRightAlign},
};
// Taken by position: a column put in before these shifts the indexes, and the totals and the best
// sellers would line up under the wrong columns.
constexpr const Column &kQuantityColumn = kColumns[3], &kPriceColumn = kColumns[4],
                       &kAmountColumn = kColumns[5];

void addRule(const Section& section, int32_t left, int32_t y) {
  const LineObject line = section.AddLineObject(left, y, kWidth, y);
  line.setLineColor(kBlue);
  line.setLineThickness(10);
}

void showDigitsOnly(const FieldObject& number) {
  number.setThousandsSeparators(false);
  number.setDecimalPlaces(0);
}

void askForCountry(const Report& report) {
  const ParameterFieldDefinition country = report.ParameterFields().Add("Country", vrStringField);
  country.setPrompt("Whose orders? All shows every country's.");
  country.AddDefaultValue(kEveryCountry);
  // With "All" the first half holds for every record; with "Brasil" it is false, and the second
  // half keeps the records of that country. The parameter is added first, as the formula refers to
  // it.
  report.setRecordSelectionFormula("{?Country} = \"" + std::string(kEveryCountry) +
                                   "\" or {Customers.country} = {?Country}");
}

// An alert, which tells of the first large order in the report.
void watchLargeOrders(const Report& report) {
  // Arguments: name, text without a formula, whether it is on, condition, formula of the text.
  report.ReportAlerts().Add("Large order", "", true, "{@Amount} >= " + std::to_string(kLargeAmount),
                            "\"Order \" + ToText ({Orders.id}, 0, \"\") + \" of \" + {Customers.name} + \" "
                            "is worth \" + ToText ({@Amount})");
}

// ---- The bands

void addTitle(const Report& report, const std::string& logo) {
  const Section header = report.Sections()["RH"];
  styled(header.AddTextObject(kTitle, 0, 100), 8500, {20, true, kBlue});
  // The picture starts to the right of the title, which ends at 8500, and reaches 9000 + 1360 =
  // 10360, just inside kWidth. Its sides keep the logo's proportion: 1360 / 850 = 160 / 100.
  const VROleObject picture = header.AddPictureObject(logo, 9000, 0);
  picture.setWidth(1360);
  picture.setHeight(850);
  header.setHeight(950);  // It has grown with the picture.
}

void addPageBands(const Report& report) {
  const Section header = band(report, "PH", 380);
  for (const Column& column : kColumns)
    styled(header.AddTextObject(column.heading, column.left, 0), column.right, kHeading, column.alignment);
  addRule(header, 0, 280);

  const Section footer = band(report, "PF", 400);
  addRule(footer, 0, 80);
  styled(footer.AddSpecialVarFieldObject(vrSVTPageNofM, kPriceColumn.left, 140), kAmountColumn.right, kPlain,
         vrRightAlign);
}

void addDetails(const Report& report) {
  const Section details = band(report, "D", kLine);
  for (const Column& column : kColumns) {
    const FieldObject shown =
        styled(details.AddFieldObject(column.field, column.left, 0), column.right, kPlain, column.alignment);
    // The loop takes the columns by reference, so comparing addresses tells which one this is;
    // with copies neither test would be true.
    if (&column == &kColumns[0]) showDigitsOnly(shown);
    if (&column == &kAmountColumn) shown.setName(kAmount);
  }
}

// "Total for Dubois Cycles 12     Orders: 30    Average: $70.10     $2,103.00"
void addTotals(const Report& report, const char* section, const std::string& label,
               const std::string& group) {
  constexpr int32_t kTop = 60, kMiddle = 4500;
  const Section footer = band(report, section, 360);
  addRule(footer, kMiddle, 10);
  auto add = [&](const char* name, const std::string& text, int32_t left, int32_t right,
                 VRAlignment alignment) {
    // The section is part of the formula's name, as in "Orders GF2", because addTotals runs three
    // times on one report and the names must be kept apart.
    const std::string field = std::string(name) + " " + section;
    report.FormulaFields().Add(field, text);
    styled(footer.AddFieldObject("{@" + field + "}", left, kTop), right, kBold, alignment);
  };
  // An empty group leaves "({@Amount})", which covers the whole report; ", {Customers.name}" gives
  // "({@Amount}, {Customers.name})", which covers one customer.
  const std::string amounts = "({@Amount}" + group + ")";
  add("Label", label, 100, kMiddle - 100, vrLeftAlign);
  add("Orders", "\"Orders: \" + ToText (Count " + amounts + ", 0)", kMiddle, 6200, vrRightAlign);
  add("Average", "\"Average: \" + ToText (Average " + amounts + ")", 6300, kPriceColumn.right, vrRightAlign);
  // No group is named here: the section the field stands in decides what is summed.
  styled(footer.AddSummaryFieldObject("{@Amount}", vrSTSum, kAmountColumn.left, kTop), kAmountColumn.right,
         kBold, vrRightAlign);
}

// What a country buys most, with the products' pictures.
void addBestSellers(const Report& report, const std::string& database) {
  // kTop centres a line of text beside the picture: (540 - 240) / 2 = 150.
  constexpr int32_t kPicture = 480, kRow = 540, kTop = (kRow - kLine) / 2, kHeadingHeight = 360, kGap = 200;
  constexpr int16_t kBest = 3;
  const Section footer = report.Areas()["GF1"].Sections().Add();
  const SubreportObject shown = footer.AddSubreportObject("Best sellers", 0, 0);
  shown.setWidth(kWidth);
  shown.setHeight(kHeadingHeight);
  footer.setHeight(kHeadingHeight);  // Both grow with what is in them.
  shown.setLeftLineStyle(vrLSNoLine);
  shown.setRightLineStyle(vrLSNoLine);
  shown.setTopLineStyle(vrLSNoLine);
  shown.setBottomLineStyle(vrLSNoLine);

  const Report products = shown.OpenSubreport();
  // The subreport has its own tables and formulas, so {@Amount} is added here too.
  addTables(products, database);
  products.AddGroup(0, fieldOf(products, kOrders, "product"), vrGCAnyValue, vrAscendingOrder);
  // Hides every section first; band then shows the three that are wanted, so the order matters.
  for (const Section& section : products.Sections()) section.setSuppress(true);
  const Section heading = band(products, "RH", kHeadingHeight), product = band(products, "GF1", kRow);
  band(products, "RF", kGap);
  products.FormulaFields().Add("Heading", "\"Best sellers in \" + {Customers.country}");
  styled(heading.AddFieldObject("{@Heading}", 100, 100), kWidth, kHeading);

  const BlobFieldObject picture = product.AddBlobFieldObject("{Products.picture}", 2000, 20);
  picture.setWidth(kPicture);
  picture.setHeight(kPicture);
  product.setHeight(kRow);
  styled(product.AddFieldObject("{Orders.product}", 3000, kTop), 5400, kPlain);
  const FieldObject quantity =
      product.AddSummaryFieldObject("{Orders.quantity}", vrSTSum, kQuantityColumn.left, kTop);
  showDigitsOnly(styled(quantity, kQuantityColumn.right, kPlain, vrRightAlign));
  styled(product.AddSummaryFieldObject("{@Amount}", vrSTSum, kAmountColumn.left, kTop), kAmountColumn.right,
         kPlain, vrRightAlign);

  // The group's options belong to its header's area, though the header itself stays suppressed.
  // Three products are kept, and the rest are dropped rather than gathered into a group of others.
  const Area best = products.Areas()["GH1"];
  best.setTopOrBottomNGroupSortOrder(vrTopNGroups);
  best.setNumberOfTopOrBottomNGroups(kBest);
  best.setDiscardOtherGroups(true);
  // Hands each country of the main report to its subreport; without the link every country would
  // show the best sellers of all.
  shown.Links().Add("{Customers.country}", "{Customers.country}");
}

}  // namespace

Report designOrdersReport(const Application& application, const std::string& database,
                          const std::string& logo) {
  const Report report = newReport(application, kTitle);
  addTables(report, database);
  askForCountry(report);
  watchLargeOrders(report);
  // A new group's place counts from 0, but the names of groups and their sections ("GH1") count from 1.
  report.AddGroup(0, fieldOf(report, kCustomers, "country"), vrGCAnyValue, vrAscendingOrder);
  // A generated customer's name ends in its number, so two customers never fall into one group.
  report.AddGroup(1, fieldOf(report, kCustomers, "name"), vrGCAnyValue, vrAscendingOrder);
  report.Areas()["GH1"].setRepeatGroupHeader(true);
  report.RecordSortFields().Add(fieldOf(report, kOrders, "day"), vrAscendingOrder);

  addTitle(report, logo);
  addPageBands(report);
  const Section country = band(report, "GH1", 400), customer = band(report, "GH2", 360);
  country.setBackColor(kBlue);
  const GroupNameFieldDefinitions names = report.GroupNameFields();
  styled(country.AddFieldObject(names[1], 100, 50), kWidth, {12, true, kWhite});
  styled(customer.AddFieldObject(names[2], 100, 100), kWidth, kHeading);
  addDetails(report);
  addTotals(report, "GF2", "\"Total for \" + {Customers.name}", ", {Customers.name}");
  addTotals(report, "GF1", "\"All of \" + {Customers.country}", ", {Customers.country}");
  addTotals(report, "RF", "\"Grand total\"", "");
  for (const char* section : {"GF1", "RF"}) report.Sections()[section].setBackColor(kPale);
  addBestSellers(report, database);
  return report;
}

Listening markLargeAmounts(const Report& report) {
  const Section details = report.Sections()["D"];
  const FieldObject amount = details.ReportObjects()[kAmount].as<FieldObject>();
  // The handler holds its own copy of `amount`, since it runs after this function has returned.
  return details.onFormat([amount](const Object&) {
    if (amount.Value().number() >= kLargeAmount) amount.setTextColor(kRed);
  });
}

}  // namespace vr
