// A conditional formula that always answers the same shows what the design with that value shows, for any
// attribute of an object, its border, its font and its value.
#include "book.h"
#include "report/formats/field_format.h"
#include "report/formats/font_colour.h"
#include "support/seeds.h"
#include "together/chance.h"

using namespace vr;

namespace {

// One result in two forms: the value goes straight into a design, the formula text gives the same
// value when it runs, and kind is the result type that the formula is declared with.
struct Constant {
  AttributeValue value;
  int32_t kind;
  std::string formula;
};

Constant wholeNumber(int64_t number) {
  return {double(number), kNumberAttribute, "(" + std::to_string(number) + ")"};
}
Constant flag(bool on) {
  return {double(on), kFlagAttribute, on ? "true" : "false"};
}
Constant text(const std::string& words) {
  // The words are quoted as they are, so they must not contain a double quote.
  return {words, kTextAttribute, "\"" + words + "\""};
}

// Picks a result within the range that an attribute allows, cut to sizes that are useful on a
// page. A range of 0 to 1000 ends at 600, and one without an upper limit ends at 0xFFFFFF.
Constant anyResult(const ResultRange& range, Chance& chance) {
  constexpr const char* kTexts[] = {"", ".", "-", "EUR ", "'"};
  constexpr int64_t kLargest = 600;  // Lengths beyond it only make larger pages.
  if (range.kind == ResultRange::Flag) return flag(chance.oneIn(2));
  if (range.kind == ResultRange::Text) return text(chance.any(kTexts));
  const int64_t lowest = std::max<int64_t>(range.lowest, -20);
  const int64_t highest = range.highest == UINT32_MAX ? 0xFFFFFF : std::min(range.highest, kLargest);
  // The 1 makes the highest number possible too: for 1 to 5, below (5) gives 0 to 4 and the result
  // is 1 to 5.
  return wholeNumber(lowest + chance.below(size_t(highest - lowest + 1)));
}

// The two reports have the same design.
struct TwoBooks {
  Book valued, conditional;
  // Collects every change as text, so that a failing seed tells what it did.
  std::string changed;

  explicit TwoBooks(Chance& chance) {
    const Size paper{11000, int32_t(6 + chance.below(12)) * Book::kLine};
    for (Book* book : {&valued, &conditional}) {
      book->paper = paper;
      book->show(book->details(), book->report.field("T.Amount"));
      // Together with the amount above, there is a field for number, text, currency, date with
      // time, and boolean. Taking 3.256 away gives fractions to round and, for small amounts,
      // negative values.
      for (const char* shown : {"'the quick brown fox jumps over ' + {T.Item}", "CCur ({T.Amount} - 3.256)",
                                "DateTime (2001, 2, 3, 4, 5, 6) + {T.Amount}", "{T.Amount} > 3"})
        book->show(book->details(), shown);
    }
  }

  template <class V, class A>
  void change(RDFormat<V, A>& plain, RDFormat<V, A>& formulas, RDFieldDefinition& shown, Chance& chance) {
    // The index into the table is also used as the enumerator A further down, so the table has to
    // keep the order of the enum.
    const size_t which = chance.below(formatTable<V>().attributes.size());
    const Attribute<V>& attribute = formatTable<V>().attributes[which];
    // This one brings all the other values of a date with it.
    if (attribute.name == FormulaName::DateWindowsDefaultType) return;
    Constant constant = anyResult(attribute.result, chance);
    changed += formulaNameText(attribute.name) + " = " + constant.formula + "; ";
    // Only the value is moved out; kind and formula are still needed below.
    attribute.set(plain.edit(), std::move(constant.value));
    // Some tables have a step that must follow a change of a value. It runs on the plain design,
    // where the value was set by hand.
    if (formatTable<V>().resolved) formatTable<V>().resolved(plain.edit());
    formulas.SetFormula(A(which), conditional.report.conditional(constant.kind, constant.formula, &shown));
  }

  // Does for fonts what change does for the table-driven formats. All but the colour belong to the
  // key of the font, so a changed key has to be turned into a font again.
  void changeFont(RDFontColour& plain, RDFontColour& formulas, RDFieldDefinition& shown, Chance& chance) {
    constexpr const char* kFaces[] = {"Arial", "times new roman", "Verdana"};
    FontKey key = plain.GetFont()->GetKey();
    const auto attribute = FontAttribute(chance.below(6));
    // Strikeout and underline use this flag as it is; the other cases replace it.
    Constant constant = flag(chance.oneIn(2));
    switch (attribute) {
      case FontAttribute::Colour:
        constant = wholeNumber(chance.below(0xFFFFFF));
        plain.SetColour(Color(uint32_t(std::get<double>(constant.value))));
        break;
      case FontAttribute::Size:
        // The formula gives points and the key holds twentieths of them: 12 becomes 240.
        constant = wholeNumber(4 + chance.below(30));
        key.size = int32_t(std::get<double>(constant.value)) * 20;
        break;
      case FontAttribute::Strikeout: key.strikeout = constant.formula == "true"; break;
      case FontAttribute::Underline: key.underline = constant.formula == "true"; break;
      case FontAttribute::Style:
        // As a style, 3 stands for bold and italic together, which the key holds as two separate
        // members.
        constant = wholeNumber(3);
        key.italic = true;
        key.weight = 700;
        break;
      case FontAttribute::Face: constant = text(key.face = chance.any(kFaces)); break;
    }
    changed += "font " + std::to_string(int(attribute)) + " = " + constant.formula + "; ";
    plain.SetFont(valued.report.definition().GetFontManager()->GetFont(key));
    formulas.SetFormula(attribute, conditional.report.conditional(constant.kind, constant.formula, &shown));
  }

  void changeAny(Chance& chance) {
    // Both books got their objects in the same order, so one index finds the same field in each.
    const int32_t which = int32_t(chance.below(size_t(valued.details().GetObjects().GetSize())));
    auto& one = static_cast<RDFieldObject&>(*valued.details().GetObjects()[which]);
    auto& other = static_cast<RDFieldObject&>(*conditional.details().GetObjects()[which]);
    RDFieldDefinition& shown = *other.GetFieldDefinition();
    // All formats are copied, one pair is changed and all are set back. A second change thus
    // builds on the first, even when it meets the same field.
    RDReportObjectFormat object = *one.GetObjectFormat(), objectFormulas = *other.GetObjectFormat();
    RDAdornmentType border = *one.GetAdornment(), borderFormulas = *other.GetAdornment();
    RDFontColour font = *one.GetFontColour(), fontFormulas = *other.GetFontColour();
    RDFieldFormat value = *one.GetFieldFormat(), valueFormulas = *other.GetFieldFormat();
    // The number has to match the count of cases, or some formats would never be tried.
    switch (chance.below(11)) {
      case 0: change(object, objectFormulas, shown, chance); break;
      case 1: change<RDAdornmentTypeInstance, BorderAttribute>(border, borderFormulas, shown, chance); break;
      case 2: changeFont(font, fontFormulas, shown, chance); break;
      case 3: change(value.number, valueFormulas.number, shown, chance); break;
      case 4: change(value.currency, valueFormulas.currency, shown, chance); break;
      case 5: change(value.boolean, valueFormulas.boolean, shown, chance); break;
      case 6:
        change<RDDateFieldFormatInstance, DateAttribute>(value.date, valueFormulas.date, shown, chance);
        break;
      case 7: change(value.time, valueFormulas.time, shown, chance); break;
      case 8: change(value.dateTime, valueFormulas.dateTime, shown, chance); break;
      case 9: change(value.string, valueFormulas.string, shown, chance); break;
      case 10: change(value.common, valueFormulas.common, shown, chance); break;
    }
    must(one.SetObjectFormat(object));
    must(one.SetAdornment(border));
    must(one.SetFontColour(font));
    must(one.SetFieldFormat(value));
    must(other.SetObjectFormat(objectFormulas));
    must(other.SetAdornment(borderFormulas));
    must(other.SetFontColour(fontFormulas));
    must(other.SetFieldFormat(valueFormulas));
  }
};

}  // namespace

TEST_CASE("A formula that always answers the same shows what a design with that value shows") {
  forEachSeed(seedsUpTo(150), [](uint32_t seed) {
    Chance chance(seed);
    TwoBooks books(chance);
    for (uint32_t left = 1 + chance.below(2); left; --left) books.changeAny(chance);
    CAPTURE(books.changed);
    // The second pair of parentheses makes this a plain bool, so that a failure does not try to
    // print the pictures.
    CHECK((books.conditional.pixels() == books.valued.pixels()));
  });
}
