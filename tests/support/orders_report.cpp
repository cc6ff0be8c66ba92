#include "support/orders_report.h"

#include "database/access/registry/log_on.h"
#include "database/access/tables/choose_tables.h"
#include "database/definition/database_definition.h"
#include "database/definition/handle_services.h"
#include "database/definition/link_info.h"
#include "framework/document/summary_info.h"
#include "framework/draw/font_manager.h"
#include "framework/files/memory_file.h"
#include "framework/objects/automation_error.h"
#include "framework/objects/record_stream.h"
#include "framework/print/printer.h"
#include "model/IReport.h"
#include "report/bands/areas.h"
#include "report/bands/layout_edits.h"
#include "report/definition/report_definition.h"
#include "report/definition/sort_field.h"
#include "report/document/report_template.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/special_fields.h"
#include "report/fields/summary_field.h"
#include "report/formats/border.h"
#include "report/objects/drawing_object.h"
#include "report/objects/field_object.h"
#include "report/objects/object_format.h"
#include "report/text/text_object.h"

namespace vr {

void checkOrders(ErrorCode code) {
  if (!code) return;
  std::string message;
  const ErrorCode told = QMMakeCurrentError(code).GetDescribedMessage(message);
  throw std::runtime_error("error " + std::to_string(told.value) + ": " + message);
}

void addOrdersTables(DBDatabaseDefinition& database, const OrdersServer& server,
                     const std::vector<const char*>& tables) {
  DBServerLogOn logOn{{.serverName = server.name, .userId = server.user}, server.password};
  DBSessionAnswer answer;
  checkOrders(DBRegistryLogOnSession("XQSODBC.DLL", logOn, {.mayPrompt = false}, answer));
  for (const char* alias : tables)
    checkOrders(database.AddTable({.session = answer.session->handle, .location = alias, .alias = alias}));
  if (tables.size() < 2) return;
  constexpr uint16_t kCustomerOfOrder = 1, kId = 0;
  checkOrders(
      database.AddLink({.fromTable = 0, .toTable = 1, .fromFields = {kCustomerOfOrder}, .toFields = {kId}}));
}

namespace {

// Lengths are twips.
constexpr int32_t kMargin = 720, kWidth = 10400, kLine = 240;
constexpr Color kBlack{}, kWhite = rgb(255, 255, 255), kBlue = rgb(0, 70, 140), kPale = rgb(225, 235, 245);
constexpr char kTitle[] = "Orders by country and customer";

struct Column {
  const char *heading, *field;
  int32_t left, right;
  VRAlignment alignment;
};
constexpr Column kOrder{"Order", "Orders.Id", 300, 1200, vrRightAlign};
constexpr Column kDate{"Date", "Orders.Day", 1500, 2900, vrLeftAlign};
constexpr Column kProduct{"Product", "Orders.Product", 3000, 5400, vrLeftAlign};
constexpr Column kQuantity{"Quantity", "Orders.Quantity", 5500, 6700, vrRightAlign};
constexpr Column kPrice{"Price", "Orders.Price", 6800, 8300, vrRightAlign};
constexpr Column kAmount{"Amount", "@Amount", 8400, 10300, vrRightAlign};
constexpr Column kColumns[] = {kOrder, kDate, kProduct, kQuantity, kPrice, kAmount};

struct Style {
  int32_t points;
  uint16_t weight = kNormalFontWeight;
  Color colour = kBlack;
};
constexpr Style kPlain{9}, kBold{9, kBoldFontWeight}, kHeading{9, kBoldFontWeight, kBlue};

class OrdersDesign {
 public:
  explicit OrdersDesign(RDReportDefinition& report) : report_(report), fields_(report.GetFieldManager()) {}

  void build() {
    const DEVMODE a4{.fields = DM_PAPERSIZE, .paperSize = DMPAPER_A4};
    report_.SetPrinter(CreateDefaultPrinterWithDevMode(&a4), true);
    report_.SetPageMargins({kMargin, kMargin, kMargin, kMargin});
    addFormula("Amount", "{Orders.Quantity} * {Orders.Price}");
    RDGroupAreaPair& country = addGroup("Customers.Country");
    RDGroupAreaPair& customer = addGroup("Customers.Name");
    country.repeatGroupHeader = true;
    report_.SetRecordSortField(0, std::make_unique<RDSortField>(&field("Orders.Day")));

    addTitle();
    addPageBands();
    addCountryHeader(country);
    addCustomerHeader(customer);
    addDetails();
    addTotals(customer, "Total for ", &field("Customers.Name"));
    setBackColour(addTotals(country, "All of ", &field("Customers.Country")), kPale);
    setBackColour(addTotals(*report_.GetReportAreaPair(), "All countries", nullptr), kPale);
  }

 private:
  // ---- The bands

  void addTitle() {
    RDSection& header = band(*report_.GetReportAreaPair(), true, 800);
    addText(header, kTitle, {0, 0, kWidth, 520}, {20, kBoldFontWeight, kBlue});
  }

  void addPageBands() {
    RDSection& header = band(*report_.GetPageAreaPair(), true, 380);
    for (const Column& column : kColumns)
      addText(header, column.heading, cell(column), kHeading).SetHorAlignment(column.alignment);
    addRule(header, 0, 280);

    RDSection& footer = band(*report_.GetPageAreaPair(), false, 400);
    RDSpecialVarFieldDefinition* pageOfPages = nullptr;
    checkOrders(fields_.GetSpecialVarField(vrSVTPageNofM, pageOfPages));
    addRule(footer, 0, 80);
    addField(footer, *pageOfPages, {kPrice.left, 140, kAmount.right, 140 + kLine}, kPlain, vrRightAlign);
  }

  void addCountryHeader(RDGroupAreaPair& group) {
    RDSection& header = band(group, true, 400);
    setBackColour(header, kBlue);
    addField(header, nameOf(group), {100, 50, kWidth, 350}, {12, kBoldFontWeight, kWhite}, vrLeftAlign);
  }

  void addCustomerHeader(RDGroupAreaPair& group) {
    addField(band(group, true, 360), nameOf(group), {100, 100, kWidth, 100 + kLine}, kHeading, vrLeftAlign);
  }

  void addDetails() {
    RDSection& details = band(*report_.GetDetailArea(), true, kLine);
    for (const Column& column : kColumns) {
      RDFieldObject& object = addField(details, field(column.field), cell(column), kPlain, column.alignment);
      if (column.left == kOrder.left) showDigitsOnly(object);
      if (column.left == kAmount.left) showLargeInRed(object);
    }
  }

  RDSection& addTotals(RDAreaPair& pair, const char* label, RDFieldDefinition* name) {
    constexpr int32_t kTop = 60;
    RDSection& footer = band(pair, false, 360);
    addRule(footer, 4500, 10);
    auto line = [](int32_t left, int32_t right) {
      return Rect{left, kTop, right, kTop + kLine};
    };
    addLabelled(footer, label, name, line(100, 4400));
    addLabelled(footer, "Orders: ", &totalOf(pair, vrSTCount), line(4500, 6200))
        .SetHorAlignment(vrRightAlign);
    addLabelled(footer, "Average: ", &totalOf(pair, vrSTAverage), line(6300, kPrice.right))
        .SetHorAlignment(vrRightAlign);
    addField(footer, totalOf(pair, vrSTSum), line(kAmount.left, kAmount.right), kBold, vrRightAlign);
    return footer;
  }

  // ---- Fields

  RDFieldDefinition& field(std::string_view name) {
    RDFieldDefinition* found = nullptr;
    checkOrders(fields_.FindFieldByName(name, found));
    if (!found) throw std::runtime_error("there is no field " + std::string(name));
    return *found;
  }

  RDFormulaFieldDefinition& addFormula(std::string name, std::string text, const FormulaRole& role = {}) {
    RDFormulaFieldDefinition* formula = nullptr;
    checkOrders(fields_.AddFormulaField(std::move(name), role, formula));
    formula->SetFormulaText(std::move(text));
    return *formula;
  }

  RDGroupAreaPair& addGroup(std::string_view on) {
    RDGroupAreaPair& group =
        report_.InsertGroupAreaPair(std::make_unique<RDGroupAreaPair>(report_.GetNumberOfGroups(), &report_));
    group.SetGroupCondition(RDGroupOptions(&field(on), 0, vrAscendingOrder));
    return group;
  }

  RDFieldDefinition& nameOf(const RDGroupAreaPair& group) {
    RDGroupNameFieldDefinition* name = nullptr;
    checkOrders(fields_.GetGroupNameField(GroupOwner::Report, group.GetIdentifier().groupNumber, name));
    return *name;
  }

  RDFieldDefinition& totalOf(RDAreaPair& pair, VRSummaryType operation) {
    RDSummaryFieldDefinition* summary = nullptr;
    checkOrders(fields_.GetGroupSummaryField(&pair, {&field(kAmount.field), operation}, summary));
    return *summary;
  }

  // ---- Sections and their objects

  static Rect cell(const Column& column) { return {column.left, 0, column.right, kLine}; }

  LogicalFont* font(const Style& style) {
    return report_.GetFontManager()->GetFont(
        {.face = "Arial", .size = style.points * kTwipsPerPoint, .weight = style.weight});
  }

  RDSection& band(RDAreaPair& pair, bool header, int32_t height) {
    RDSection& section = *pair.GetArea(header).GetSections()[0];
    SetSectionHeight(report_, section, height, true);
    return section;
  }

  static void setBackColour(RDSection& section, Color colour) {
    section.GetDesignOptions().edit().backColor = colour;
  }

  template <class Object>
  Object& insert(std::unique_ptr<Object> object, RDSection& section, const Rect& place) {
    return static_cast<Object&>(InsertObject(report_, std::move(object), section, place));
  }

  RDTextObject& addText(RDSection& section, const char* text, const Rect& place, const Style& style) {
    return insert(RDTextObject::CreateWithText(&section, text, font(style), style.colour), section, place);
  }

  RDTextObject& addLabelled(RDSection& section, const char* label, RDFieldDefinition* shown,
                            const Rect& place) {
    RDTextObject& text = addText(section, label, place, kBold);
    if (shown) text.GetParagraphs().Last().AddElement(makeRef<RDFieldElement>(*shown, font(kBold)));
    return text;
  }

  RDFieldObject& addField(RDSection& section, RDFieldDefinition& shown, const Rect& place, const Style& style,
                          VRAlignment alignment) {
    RDReportObjectFormat format;
    format.edit().horAlignment = alignment;
    return insert(std::make_unique<RDFieldObject>(&section, &shown, font(style), style.colour, &format),
                  section, place);
  }

  void addRule(RDSection& section, int32_t left, int32_t y) {
    const DrawingSpan span{&section, {left, y}, &section, {kWidth, y}};
    insert(std::make_unique<RDLineObject>(span, DrawingPen{.thickness = 10, .colour = kBlue}), section,
           {left, y, kWidth, y});
  }

  static void showDigitsOnly(RDFieldObject& object) {
    RDFieldFormat format = *object.GetFieldFormat();
    format.common.edit().useSystemDefaults = false;
    format.number.edit().thousandsSeparators = false;
    format.number.edit().SetDecimalPlaces(0);
    checkOrders(object.SetFieldFormat(format));
  }

  void showLargeInRed(RDFieldObject& object) {
    RDFontColour look = *object.GetFontColour();
    look.SetFormula(
        FontAttribute::Colour,
        &addFormula(formulaNameText(FormulaName::FontColor), "If {@Amount} >= 1000 Then Red Else Black",
                    {FLFormulaKind::Format, kNumberAttribute, FormulaName::FontColor}));
    checkOrders(object.SetFontColour(look));
  }

  RDReportDefinition& report_;
  RDFieldManager& fields_;
};

}  // namespace

void saveOrdersReport(const OrdersServer& server, const std::string& path) {
  Kept<RDReportDocument> document = RDReportDocTemplate::GetInstance().CreateNewDocument();
  if (!document->OnNewDocument()) throw std::runtime_error("no new report");
  addOrdersTables(document->GetReportDefinition()->GetDatabaseDefinition(), server, {"Orders", "Customers"});
  document->GetSummaryInfo()->SetTitle(kTitle);
  OrdersDesign(*document->GetReportDefinition()).build();
  checkOrders(document->SaveToFile(path, false));
}

std::string recordsOf(RDReportDefinition& report) {
  QMMemFile file;
  QMTSLVStream stream(&file, 0x700);
  stream.document = report.GetDocument();
  stream.PrefixStrings = true;
  checkOrders(report.SaveTSLV(stream));
  checkOrders(stream.BeginRecord(QMTSLVStream::kEndOfContents, 0x700, 0));
  checkOrders(stream.EndRecord());
  checkOrders(stream.Flush());
  return file.GetBytes();
}

OpenReport::OpenReport(const std::string& path)
    : document_(RDReportDocTemplate::GetInstance().CreateNewDocument()) {
  checkOrders(document_->OpenDocumentFile(path, QMDoc::OpenToRead));
}

PrintExportJob& OpenReport::job() const {
  PrintExportJob* job = nullptr;
  checkOrders(document_->GetPrintExportJob(job));
  return *job;
}

void OpenReport::printTo(const std::string& pdf) {
  choosePdf(*document_->GetReportDefinition(), pdf);
  const Variant missing;
  if (job().PrintOut(Variant(false), missing, missing, missing, missing, IReport::iid) != S_OK)
    checkOrders(QMGetCurrentError().code());
  if (job().GetState() != vrPrintingCompleted) throw std::runtime_error("the report was not printed");
}

void choosePdf(RDReportDefinition& report, const std::string& path) {
  const std::optional<PrinterInfo> pdf = FindInstalledPrinter("PDF");
  const std::optional<DEVMODE> paper = report.GetPrinter()->GetDevModeHandle();
  report.SetPrinter(CreatePrinterForReport(pdf->driver, pdf->name, path, paper ? &*paper : nullptr, false),
                    true);
}

}  // namespace vr
