// What a library is told of the current record.
#include <charconv>

#include "output/export/job/walked_report.h"
#include "report/fields/running_total.h"
#include "report/objects/design.h"
#include "report/text/text_object.h"
#include "support/kept_report.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// A value as it is, with all that its record holds.
std::string plainValue(const ExportValue& value) {
  // Null goes before the type, so that a null note ("null") and an empty one ("") stay apart.
  if (value.isNull) return "null";
  auto two = [](int32_t n) {
    return (n < 10 ? "0" : "") + std::to_string(n);
  };
  const std::string date = std::to_string(value.year) + "-" + two(value.month) + "-" + two(value.day);
  switch (value.type) {
    case ExportValueType::Text:
    case ExportValueType::Memo: return value.text;
    case ExportValueType::Date: return date;
    // Seconds since midnight: 50730 is 14 * 3600 + 5 * 60 + 30, which the page shows as 2:05:30PM.
    case ExportValueType::Time: return std::to_string(value.seconds);
    case ExportValueType::DateTime: return date + "+" + std::to_string(value.seconds);
    // Numbers, amounts and flags end here. Without a precision, to_chars writes the shortest
    // digits that read back as the same value: 120.5, where std::to_string would give 120.500000.
    // A flag comes out as 1 or 0.
    default: {
      char digits[32];
      return {digits, std::to_chars(digits, std::end(digits), value.number).ptr};
    }
  }
}

struct GroupedOrders : KeptReport {
  GroupedOrders() : KeptReport(6) { addGroup(field("O.Country")); }
  // The result of GetSection is dereferenced untested, so the report must have that area; the
  // constructor adds the group before a test can ask for its bands.
  RDSection& band(AreaKind kind, bool header) { return *definition().GetSection(kind, 0, 0, header); }
};

}  // namespace

TEST_CASE_FIXTURE(Design, "Each value comes as it is, and as the page shows it") {
  const struct {
    const char* field;
    std::array<const char*, 3> plain, shown;
  } kCases[] = {
      {"Orders.Id", {"1", "2", "3"}, {"1", "2", "3"}},
      {"Orders.Amount", {"120.5", "80", "-15.25"}, {"$120.50", "$80.00", "($15.25)"}},
      {"Orders.Discount", {"0.1", "0", "null"}, {"0.10", "0.00", ""}},
      {"Orders.Shipped", {"1", "0", "1"}, {"True", "False", "True"}},
      {"Orders.Date", {"2001-01-15", "2001-02-20", "2001-02-28"}, {"1/15/2001", "2/20/2001", "2/28/2001"}},
      {"Orders.Time", {"34200", "50730", "86399"}, {" 9:30:00AM", " 2:05:30PM", "11:59:59PM"}},
      {"Orders.Notes", {"rush", "null", ""}, {"rush", "", ""}},
  };
  for (auto& c : kCases) addField(field(c.field));
  WalkedReport exported;
  size_t asked = 0;
  exported.describe = [&](const ExportReportObjectInfo& object) {
    // The objects are told apart by counting alone, so describe must be called once for each
    // field, in the order in which they were added. The call with asked == 9 has row 9 / 7 = 1 and
    // column 9 % 7 = 2: the discount of the second record, "0".
    const size_t row = asked / std::size(kCases), column = asked++ % std::size(kCases);
    const ExportJobInfo& job = exported.job();
    const ExportValue* value = nullptr;
    const ExportValueFormat* format = nullptr;
    ExportValueType type;
    REQUIRE(job.GetValue(job.context, &object, &value, &type) == kExportDone);
    // No format is passed, so the object's own is used, and the text must be the one that the page
    // shows.
    REQUIRE(job.FormatValue(job.context, &object, nullptr, 0, value, &format) == kExportDone);
    CAPTURE(kCases[column].field);
    CHECK(plainValue(*value) == kCases[column].plain[row]);
    CHECK(std::string(format->text) == kCases[column].shown[row]);
    const ExportValue copy = *value;  // a library may hand back one that it has made
    REQUIRE(job.FormatValue(job.context, &object, nullptr, 0, &copy, &format) == kExportDone);
    CHECK(std::string(format->text) == kCases[column].shown[row]);
    CHECK(exported.textOf(object) == kCases[column].shown[row]);
    // The lines are not compared in this test; the checks above do the work.
    return std::string();
  };
  must(exported.run(document()));
  // An export that described nothing would pass all the checks inside the callback, so the calls
  // are counted: 3 records of 7 fields.
  CHECK(asked == 3 * std::size(kCases));
}

TEST_CASE_FIXTURE(Design, "A text consists of what its fields show, without suppressed zeros") {
  auto text = std::make_unique<RDTextObject>(&details());
  RDParagraph& paragraph = text->AddParagraph(std::make_unique<RDParagraph>(text.get()));
  for (const char* name : {"Orders.Amount", "Orders.Discount"}) {
    auto element = makeRef<RDFieldElement>(field(name), font());
    RDFieldFormat format = element->GetFieldFormat();
    // One symbol per page has no effect inside a text: the expected lines have "$" for all three
    // records. The suppressed zero does have one, and turns the discount of the second record into
    // "".
    format.currency.edit().useOneSymbolPerPage = true;
    format.number.edit().suppressIfZero = true;
    element->SetFieldFormat(format);
    paragraph.AddElement(element);
    paragraph.AddElement(makeRef<RDTextElement>(";", font(), Color{}));
  }
  add(std::move(text)).SetRect({0, 0, 5000, 300});

  WalkedReport exported;
  exported.describe = [&](const ExportReportObjectInfo& object) {
    const ExportJobInfo& job = exported.job();
    std::string fields;
    for (const ExportParagraph* shown : static_cast<const ExportTextInfo*>(object.details)->paragraphs)
      for (const ExportTextElement* element : shown->elements) {
        const ExportValueFormat* value = nullptr;
        ExportValueType type;
        // The ";" elements have no field. They are skipped here, and the loop adds a ";" after
        // each value instead, so that the sum can equal the whole text.
        if (!element->field) continue;
        REQUIRE(job.GetFormattedElementValue(job.context, element->field, &value, &type) == kExportDone);
        fields += std::string(value->text) + ";";
      }
    CHECK(fields == exported.textOf(object));
    return fields;
  };
  must(exported.run(document()));
  // The second discount is empty because it is a zero, the third because it is null.
  CHECK(exported.lines == std::vector<std::string>{"$120.50;0.10;", "$80.00;;", "($15.25);;"});
}

TEST_CASE_FIXTURE(GroupedOrders, "Counters, running totals and hidden sections go on as on the page") {
  RDRunningTotalFieldDefinition* soFar = nullptr;
  // Both conditions are left as they are made, and the total then adds up each record without a
  // reset: 6, 10, 12, 19, 24, 27.
  must(fields().GetRunningTotalField({&field("O.Amount")}, "So far", makeRef<RDRunningTotalCondition>(),
                                     makeRef<RDRunningTotalCondition>(), soFar));
  show(details(), *soFar);
  // This counts evaluations, not records. The expected 1.00 to 6.00 hold only if the formula runs
  // once for each record, however often its value is asked for.
  show(details(), addFormula("Counted", "WhilePrintingRecords; NumberVar n := n + 1"));
  RDSection& hidden = definition().InsertSection(details().CreateSection(1));
  show(hidden, addFormula("Hidden", "WhilePrintingRecords; NumberVar h := h + 10"));
  // The section gives no line, but its formula must still run for each record: six times 10 is the
  // 60.00 that the report's footer shows.
  hidden.GetDesignOptions().edit().suppress = true;
  show(band(AreaKind::Group, true), field("O.Country"));
  showTotal(1);
  show(band(AreaKind::Report, false), addFormula("Sum", "WhilePrintingRecords; NumberVar h; h"));

  WalkedReport exported;
  must(exported.run(document()));
  // Country C has two records, so its footer follows both and shows 2 + 7 = 9.00, while the
  // running total passes on from 12.00 to 19.00 without regard to the group.
  CHECK(exported.lines == std::vector<std::string>{"A", "s | 6.00 | 6.00 | 1.00", "6.00",   //
                                                   "B", "q | 4.00 | 10.00 | 2.00", "4.00",  //
                                                   "C", "s | 2.00 | 12.00 | 3.00", "r | 7.00 | 19.00 | 4.00",
                                                   "9.00",                                  //
                                                   "D", "p | 5.00 | 24.00 | 5.00", "5.00",  //
                                                   "E", "r | 3.00 | 27.00 | 6.00", "3.00",  //
                                                   "60.00"});
}

TEST_CASE("A section that does not print when it is blank shows for the records for which pages have it") {
  using Lines = std::vector<std::string>;
  // A formula without Else gives an empty text for the other records, so the first case leaves one
  // line of six. A space counts as blank too, unless it is underlined, since the line under it can
  // be seen. With onlyOnce the repeated 'a' is left out, and its section becomes blank from the
  // second record on.
  const struct {
    std::string formula;
    bool inText, onlyOnce, underlined;
    Lines lines;
  } kCases[] = {
      {"If {O.Id} = 3 Then 'n'", false, false, false, {"n"}},
      {"If {O.Id} = 3 Then 'n'", true, false, false, {"", "n", "", "", "", ""}},  // A text keeps its line.
      {"' '", false, false, false, {}},
      {"' '", false, false, true, Lines(6, " ")},
      {"'a'", false, true, false, {"a"}},  // The headers of the groups begin no page.
  };
  for (auto& c : kCases) {
    CAPTURE(c.formula);
    GroupedOrders report;
    // The details that KeptReport made and both bands of the group are suppressed, so that each
    // line comes from the section under test.
    report.details().GetDesignOptions().edit().suppress = true;
    for (const bool header : {true, false})
      report.band(AreaKind::Group, header).GetDesignOptions().edit().suppress = true;
    RDSection& section = report.definition().InsertSection(report.details().CreateSection(1));
    section.GetDesignOptions().edit().suppressIfBlank = true;
    RDFieldDefinition& shown = report.addFormula("Shown", c.formula);
    if (c.inText) {
      // The font is borrowed from the first object of the details, so there has to be one.
      auto& text = static_cast<RDTextObject&>(section.AddObject(
          RDTextObject::CreateWithText(&section, "", report.details().GetObjects()[0]->GetFont())));
      text.SetRect({0, 0, 2000, 240});
      text.GetParagraphs()[0]->AddElement(makeRef<RDFieldElement>(shown, text.GetFont()));
      // The field was added after the text had been made, so the index of its fields is built anew
      // before the export.
      text.RebuildFieldIndex();
    } else {
      report.show(section, shown);
      // The section was empty before show, so the new field is its first object.
      auto& object = static_cast<RDFieldObject&>(*section.GetObjects()[0]);
      // This is a copy: edits to it reach the object only through SetFieldFormat. The font and
      // colour below go the same way.
      RDFieldFormat format = *object.GetFieldFormat();
      format.common.edit().suppressIfDuplicated = c.onlyOnce;
      must(object.SetFieldFormat(format));
      RDFontColour look = *object.GetFontColour();
      if (c.underlined) look.SetFormula(FontAttribute::Underline, report.conditional(kFlagAttribute, "true"));
      must(object.SetFontColour(look));
    }
    WalkedReport exported;
    must(exported.run(report.document()));
    CHECK(exported.lines == c.lines);
  }
}

TEST_CASE("A view opens the groups inside its own, and the details only of the innermost one") {
  KeptReport report(9);
  report.addGroup(report.field("O.Country"));
  report.addGroup(report.field("O.City"));
  report.showTotal(1);
  report.showTotal(2);
  RDReportDefinition& definition = report.definition();
  // Area pairs count from 0, so pair 1 belongs to the city. Its footers and the details stay
  // hidden until a view opens the group around them; the footers of the countries are left as they
  // are.
  for (RDArea* area :
       {&definition.GetGroupAreaPair(1)->GetFooterArea(), &definition.GetDetailArea()->GetHeaderArea()})
    area->GetOptions().edit().hideForDrillDown = true;
  // Each view opens one line of the view before it. The country at place 1 has the total 13.00;
  // opened, it shows its cities 9.00 and 4.00 above that total; its first city, opened, shows the
  // one record that makes up the 9.00.
  const std::pair<GroupPath, std::vector<std::string>> kViews[] = {
      {{}, {"6.00", "13.00", "9.00", "15.00", "3.00"}},
      {{1, {1}}, {"9.00", "4.00", "13.00"}},
      {{2, {1, 0}}, {"p | 9.00", "9.00"}},
  };
  for (auto& [view, lines] : kViews) {
    // A new export for each view, since the lines of an earlier one would stay in the list.
    WalkedReport exported;
    exported.view.groupPath = view;
    must(exported.run(report.document()));
    CHECK(exported.lines == lines);
  }
}

TEST_CASE_FIXTURE(GroupedOrders, "The first amount of each band has a currency symbol, if one is enough") {
  show(band(AreaKind::Group, true), field("O.Country"));
  showTotal(1);
  for (RDSection* section : {&details(), &band(AreaKind::Group, false)}) {
    const auto& objects = section->GetObjects();
    // The amount or total stands last in its band, behind the other fields shown there.
    auto& amount = static_cast<RDFieldObject&>(*objects[objects.GetSize() - 1]);
    RDFieldFormat format = *amount.GetFieldFormat();
    // Both parts get the setting, so that it holds whichever of them the field is shown with.
    for (auto* part : {&format.number, &format.currency}) {
      part->edit().currencySymbolType = vrCSTFloatingSymbol;
      part->edit().useOneSymbolPerPage = true;
    }
    must(amount.SetFieldFormat(format));
  }
  WalkedReport exported;
  exported.view.groupPath = {.count = 1, .entry = {2}};
  must(exported.run(document()));
  // The details and the footer each count for themselves: 2.00 takes the symbol of the details,
  // 7.00 goes without, and the total 9.00 has one again.
  CHECK(exported.lines == std::vector<std::string>{"C", "s | $2.00", "r | 7.00", "$9.00"});
}

TEST_CASE_FIXTURE(GroupedOrders,
                  "A view of one group shows its records, and nothing of the report around it") {
  // The report header and the total of level 0 are there to be left out: neither may appear among
  // the expected lines.
  show(band(AreaKind::Report, true), field("O.Id"));
  show(band(AreaKind::Group, true), field("O.Country"));
  showTotal(0);
  showTotal(1);
  WalkedReport exported;
  // Places count from 0, so entry 2 is the third country, C.
  exported.view.groupPath = {.count = 1, .entry = {2}};
  must(exported.run(document()));
  CHECK(exported.lines == std::vector<std::string>{"C", "s | 2.00", "r | 7.00", "9.00"});
}

TEST_CASE_FIXTURE(Design, "Formats, pictures and texts are those for the record") {
  RDFieldObject& amount = addField(field("Orders.Amount"));
  editFormat(amount, [&](RDReportObjectFormat& format) {
    // The formula says when to suppress, while the library is told whether the object shows, so
    // the second record gives 0 and the others 1.
    format.SetFormula(ObjectAttribute::Suppress,
                      &addFormula("Hide", "{Orders.Id} = 2", {FLFormulaKind::Format, kFlagAttribute}));
  });
  RDFieldFormat twoDecimals = *amount.GetFieldFormat();
  // The number of decimals is the record's own Id, so a format left over from another record would
  // show at once as a wrong 1, 2 or 3.
  twoDecimals.currency.SetFormula(
      NumericAttribute::DecimalPlaces,
      &addFormula("Places", "{Orders.Id}", {FLFormulaKind::Format, kNumberAttribute}));
  must(amount.SetFieldFormat(twoDecimals));
  RDFontColour look = *amount.GetFontColour();
  // Only the third record has the colour 255. That makes it possible to tell its colour from that
  // of the current record.
  look.SetFormula(FontAttribute::Colour, &addFormula("Colour", "If {Orders.Id} = 3 Then 255 Else 0",
                                                     {FLFormulaKind::Format, kNumberAttribute}));
  must(amount.SetFontColour(look));
  auto text = std::make_unique<RDTextObject>(&details());
  RDParagraph& paragraph = text->AddParagraph(std::make_unique<RDParagraph>(text.get()));
  paragraph.AddElement(makeRef<RDTextElement>("No. ", font(), Color{}));
  paragraph.AddElement(makeRef<RDFieldElement>(field("Orders.Id"), font()));
  text->SetRect({2000, 0, 5000, 300});
  add(std::move(text));
  OwnedOleItem item(new RDOleItem(document()));
  REQUIRE(item->CreateStaticFromDib(picture()));
  add(std::make_unique<RDOleObject>(&details(), std::move(item))).SetRect({0, 300, 600, 600});

  WalkedReport exported;
  exported.describe = [&](const ExportReportObjectInfo& object) -> std::string {
    const ExportJobInfo& job = exported.job();
    if (object.kind == ExportObjectKind::Ole) {
      auto* picture = exported.ask<ExportPicture>(job.GetPicture, object);
      // A refused call gives null, and the bytes are read next, so the test has to stop here.
      REQUIRE(picture);
      const auto bitmap = readPicture({static_cast<const char*>(picture->bytes), picture->length});
      return bitmap ? std::to_string(bitmap->width()) + "x" + std::to_string(bitmap->height()) : "no picture";
    }
    if (object.kind == ExportObjectKind::Text) {
      auto* lines = exported.ask<ExportTextLayout>(job.GetTextObjectLines, object);
      REQUIRE(lines);
      std::string pieces = exported.textOf(object);
      // Only the first line is read, which is enough for this short text. The literal and the
      // field come as separate pieces: "No. 1" is followed by "/No. " and "/1".
      for (const ExportTextPiece* piece : (*lines->lines.begin())->pieces)
        pieces += std::string("/") + piece->text;
      return pieces;
    }
    const ExportFieldFormatSet* format = nullptr;
    REQUIRE(job.GetFieldFormat(job.context, &object, 0, &format) == kExportDone);
    const ExportFontInfo* fontOfThird = nullptr;
    // The third record is asked for while another may be current, and before GetFontColour. The
    // first two records then give "0 255": the look ahead finds 255 and leaves the current colour
    // at 0.
    REQUIRE(job.GetFontColourAt(job.context, &object, &fontOfThird, 3) == kExportDone);
    return std::to_string(exported.ask<ExportObjectFormat>(job.GetObjectFormat, object)->shown.value) + " " +
           std::to_string(format->number->decimalPlaces.value) + " " +
           std::to_string(exported.ask<ExportFontInfo>(job.GetFontColour, object)->colour) + " " +
           std::to_string(fontOfThird->colour);
  };
  must(exported.run(document()));
  // The amount of the second record is suppressed, yet it is still described, with its two
  // decimals.
  CHECK(exported.lines == std::vector<std::string>{"1 1 0 255 | No. 1/No. /1 | 40x20",  //
                                                   "0 2 0 255 | No. 2/No. /2 | 40x20",  //
                                                   "1 3 255 255 | No. 3/No. /3 | 40x20"});
}

TEST_CASE_FIXTURE(Design, "A memo comes as paragraphs, and a field within a text has a value of its own") {
  addField(field("Orders.Notes"));
  auto text = std::make_unique<RDTextObject>(&details());
  text->AddParagraph(std::make_unique<RDParagraph>(text.get()))
      .AddElement(makeRef<RDFieldElement>(field("Orders.Amount"), font()));
  add(std::move(text)).SetRect({2000, 0, 5000, 300});

  WalkedReport exported;
  exported.describe = [&](const ExportReportObjectInfo& object) -> std::string {
    const ExportJobInfo& job = exported.job();
    ExportValueType type;
    if (object.kind == ExportObjectKind::Field) {
      const ExportTextInfo* content = nullptr;
      REQUIRE(job.GetTextObjectContent(job.context, &object, &content, &type) == kExportDone);
      std::string pieces = exported.textOf(object);
      // A slash stands before each element. "/" alone for the null and the empty memo thus shows
      // that they too have a paragraph with one element, whose text is empty.
      for (const ExportParagraph* paragraph : content->paragraphs)
        for (const ExportTextElement* element : paragraph->elements)
          pieces += std::string("/") + element->text;
      return pieces;
    }
    // The first element of the first paragraph is taken untested, as the text was built from one
    // paragraph with one field.
    const ExportTextElement& element =
        **(*static_cast<const ExportTextInfo*>(object.details)->paragraphs.begin())->elements.begin();
    const ExportValue *value = nullptr, *whole = nullptr;
    const ExportValueFormat* format = nullptr;
    // The value of the whole text is what it shows, "$120.50"; the value of the element is the
    // bare number, 120.5.
    REQUIRE(job.GetValue(job.context, &object, &whole, &type) == kExportDone);
    REQUIRE(job.GetElementValue(job.context, element.field, &value, &type) == kExportDone);
    // The braces set the rest to zero, the decimal places among them, so this format replaces the
    // field's own: 120.5 is rounded up to 121 and -15.25 becomes -15, with a minus sign where the
    // field itself has parentheses.
    ExportNumberFormat digits{};
    digits.size = sizeof digits;
    digits.negativeType.value = 1;
    REQUIRE(job.FormatElementValue(job.context, element.field, &digits, 0, value, &format) == kExportDone);
    return plainValue(*whole) + " " + plainValue(*value) + " " + format->text;
  };
  must(exported.run(document()));
  CHECK(exported.lines == std::vector<std::string>{"rush/rush | $120.50 120.5 121", "/ | $80.00 80 80",
                                                   "/ | ($15.25) -15.25 -15"});
}
