// A report with a formula for every attribute of every format comes back from its file.
#include "format_tools.h"
#include "report/bands/layout_edits.h"
#include "report/objects/field_object.h"
#include "report/objects/object_format.h"
#include "support/folder.h"
#include "support/full_report.h"

using namespace vr;

namespace {

// Each formula has another text, and so would show up in a wrong place.
template <class V, class A>
void giveFormulas(FormatReport& report, RDFormat<V, A>& format) {
  // The counter is both the place of the attribute and the number in its text: attribute 2 gets
  // "if {Orders.Quantity} = 2 then DefaultAttribute else DefaultAttribute". Both branches are
  // alike, so the formulas differ in text but not in effect.
  int index = 0;
  for (const Attribute<V>& row : formatTable<V>().attributes) {
    const ResultRange::Kind kind = row.result.kind;
    const int32_t type = kind == ResultRange::Flag   ? kFlagAttribute
                         : kind == ResultRange::Text ? kTextAttribute
                                                     : kNumberAttribute;
    const std::string text =
        "if {Orders.Quantity} = " + std::to_string(index) + " then DefaultAttribute else DefaultAttribute";
    // A(index++) makes the row number the attribute, so the rows of the table have to stand in the
    // order of A. The text was built before the counter moves on.
    format.SetFormula(A(index++), &report.addFormula(std::string(kUnnamedFormula), text,
                                                     {FLFormulaKind::Format, type, row.name}));
  }
}

// Values are compared first, then formulas by their text, because a format read from a file
// belongs to another report with formula objects of its own.
template <class V, class A>
void checkSame(const RDFormat<V, A>& a, const RDFormat<V, A>& b) {
  CHECK(*a == *b);
  for (size_t i = 0; i < formatTable<V>().attributes.size(); ++i) {
    // REQUIRE ends the test when a formula is absent, before the next line would go through a null
    // pointer.
    REQUIRE((a.GetFormula(A(i)) && b.GetFormula(A(i))));
    CHECK(a.GetFormula(A(i))->GetFormulaText() == b.GetFormula(A(i))->GetFormulaText());
  }
}

// Hands over pointers to members, so that one visitor can apply the same part to two formats and
// compare them. The parts differ in type, which is why the visitor has to be a generic lambda.
template <class Visit>
void forEachPart(Visit visit) {
  using F = RDFieldFormat;
  std::apply([&](auto... part) { (visit(part), ...); },
             std::tuple(&F::common, &F::number, &F::currency, &F::boolean, &F::date, &F::time, &F::dateTime,
                        &F::string));
}

// One format of each kind, with values set and formulas added to the given report. The members are
// built before the constructor body runs, so the border already has its values when it gets its
// formulas.
struct Formats {
  explicit Formats(FormatReport& report) : font(report.font(), Color(0xABCDEF)) {
    field.common.edit().useSystemDefaults = false;
    field.number.SetValues({.accountingFormat = true, .decimalPlaces = 4, .zeroValueString = "nil"});
    field.currency.SetValues(
        {.negativeType = vrBracketed, .displayReverseSign = true, .currencySymbol = "₹"});
    field.boolean.SetValues({vrYOrN});
    // The texts "1" to "5" all differ, so two of them that changed places would fail the
    // comparison.
    field.date.SetValues({vrNotUsingWindowsDefaults, vrMonthDayYear, vrLongYear, vrLongMonth, vrNumericDay,
                          "1", "2", vrLongLeadingDay, vrTrailingDayOfWeek, DayOfWeekEnclosure::Brackets, "3",
                          vrLongEra, vrGregorianCalendar, "4", "5"});
    field.time.SetValues(
        {vr24Hour, vrAmPmBefore, vrNoHour, vrNumericMinute, vrNumericNoSecond, "p", "a", "'", "h"});
    field.dateTime.SetValues({DateTimeOrder::TimeThenDate, " on "});
    // The -1 shows whether a sign survives, and 2 to 6 differ from one another, so an exchange of
    // two numbers is noticed.
    field.string.SetValues({false, -1, 2, 3, 4, vrExactSpacing, 5, 6, vrRTFText});
    forEachPart([&](auto part) { giveFormulas(report, field.*part); });
    giveFormulas(report, border);
    giveFormulas(report, object);
    font.SetFormula(FontAttribute::Size, report.number("DefaultAttribute + {Orders.Id}"));
  }
  RDFieldFormat field;
  RDAdornmentType border{
      {.rightLineStyle = vrLSDoubleLine, .dropShadow = true, .lineWidth = 33, .corner = {4, 5}}};
  RDReportObjectFormat object;
  RDFontColour font;
};

// Gives one text for each used field, its name and its use count. Sorting makes two reports
// comparable even if they hold their fields in another order; unused fields do not count.
std::vector<std::string> usesOf(const TestReport& report) {
  std::vector<std::string> all;
  for (const FieldKindRow& row : kFieldKinds)
    for (const RDFieldDefinition* field : report.fields().GetFields(row.kind))
      if (field->IsUsed())
        all.push_back(field->GetFormulaName() + " " + std::to_string(field->GetUseCount()));
  std::ranges::sort(all);
  return all;
}

}  // namespace

TEST_CASE("Formats are copied through memory") {
  FormatReport report;
  const Formats formats(report);
  RDFieldFormat field;
  report.copyThroughMemory(formats.field, field);
  forEachPart([&](auto part) { checkSame(formats.field.*part, field.*part); });
  RDAdornmentType border;
  report.copyThroughMemory(formats.border, border);
  checkSame(formats.border, border);
  RDFontColour font;
  report.copyThroughMemory(formats.font, font);
  CHECK(*report.resolve(font) == *report.resolve(formats.font));
  // The copy starts from default options, so the values and formulas it is checked for have to
  // come from the records.
  RDSectionOptions options(AreaKind::Group, true, false), copy;
  giveFormulas(report, options);
  report.copyThroughMemory(options, copy);
  checkSame(options, copy);
}

TEST_CASE("A full report comes back from a compound file, and is saved the same again") {
  FormatReport report;
  fillReport(report);
  giveFormulas(report, report.definition().GetSection(AreaKind::Group)->GetDesignOptions());
  RDGroupNameFieldDefinition* groupName = nullptr;
  must(report.fields().GetGroupNameField(GroupOwner::Report, 1, groupName));
  for (RDFieldDefinition* shown :
       {&report.field("Orders.Amount"), static_cast<RDFieldDefinition*>(groupName)}) {
    const Formats formats(report);
    auto object = std::make_unique<RDFieldObject>(&report.details(), shown, report.font(), Color{},
                                                  &formats.object, &formats.border, &formats.field);
    must(object->SetFontColour(formats.font));
    InsertObject(report.definition(), std::move(object), report.details(), {100, 0, 1500, 220});
  }

  TestFolder folder;
  REQUIRE(report.document().DoSaveEx(folder / "full.rpt", true) == 0);
  // It starts empty, so whatever it holds later was read from the file.
  TestReport copy{TestReport::Empty{}};
  REQUIRE(copy.document().OpenDocumentFile(folder / "full.rpt", QMDoc::OpenToRead) == 0);

  REQUIRE(copy.details().GetObjects().GetSize() == 2);
  // Only the first object is compared part by part. The second, which shows the group name, is
  // covered by comparing the saved records at the end.
  const RDReportObject &before = *report.details().GetObjects()[0], &after = *copy.details().GetObjects()[0];
  forEachPart([&](auto part) { checkSame(before.GetFieldFormat()->*part, after.GetFieldFormat()->*part); });
  checkSame(*before.GetAdornment(), *after.GetAdornment());
  checkSame(report.definition().GetSection(AreaKind::Group)->GetDesignOptions(),
            copy.definition().GetSection(AreaKind::Group)->GetDesignOptions());
  CHECK(after.GetFontColour()->values()->IsEqual(*before.GetFontColour()->values()));
  CHECK(copy.definition().settings == report.definition().settings);
  // A formula that was linked twice, or not at all, while reading would change a count here even
  // where its text is right.
  CHECK(usesOf(copy) == usesOf(report));
  CHECK(copy.errors.empty());
  CHECK((copy.save() == report.save()));
}
