/*
 * Puts format properties on fields and texts through automation, then compares the status, the
 * value read back and the changes recorded. A field is built from a short formula whose value
 * decides its type, such as 5 for a number or $5 for a currency amount. Where one object takes
 * several puts their order matters, because later expectations build on earlier values. The last
 * case puts values in two successive callbacks of a printing and checks that the report is
 * unchanged afterwards.
 */
#include "report/definition/change.h"
#include "shown_objects.h"

using namespace vr;

TEST_CASE("Each type of value has a format of its own, and most puts depart from the system's") {
  // followsSystem is what UseSystemDefaults must read after the put. Choosing the region's long
  // date keeps it true, for example, while choosing no region form makes it false.
  const struct {
    const char *field, *property;
    Variant value;
    bool followsSystem;
  } kPuts[] = {
      {"5", "DecimalPlaces", 0, false},
      {"5", "CurrencySymbol", "F", false},  // or the file would lose it
      {"$5", "CurrencySymbol", "F", false},
      {"5", "UseOneSymbolPerPage", true, true},
      {"5", "SuppressIfDuplicated", true, true},
      {"5 > 4", "BooleanOutputType", vrYesOrNo, true},
      {"CurrentDate", "DateOrder", vrMonthDayYear, false},
      {"CurrentDate", "DateWindowsDefaultType", vrUsingWindowsLongDate, true},
      {"CurrentDate", "DateWindowsDefaultType", vrNotUsingWindowsDefaults, false},
      {"CurrentTime", "HourMinuteSeparator", ".", false},
      {"'a'", "MaxNumberOfLines", 2, true},
  };
  for (auto& put : kPuts) {
    CAPTURE(put.field);
    CAPTURE(put.property);
    // A new field for each row keeps one row's format out of the next.
    ShownField shown(put.field);
    CHECK(shown.client.put(put.property, put.value) == S_OK);
    // VARIANT_TRUE is -1, so boolVal is compared with the constants and not with a C++ bool.
    CHECK(shown.client("UseSystemDefaults").boolVal == (put.followsSystem ? VARIANT_TRUE : VARIANT_FALSE));
    CHECK(shown.report.sent(ChangeFieldFormat));
    // Going back to the system's format must work whether or not the put had departed from it.
    CHECK(shown.client.put("UseSystemDefaults", true) == S_OK);
    CHECK(shown.client("UseSystemDefaults").boolVal == VARIANT_TRUE);
  }
  // A currency amount carries a currency format and a number format side by side. The put must
  // reach the currency one and leave the number one at its leading minus.
  ShownField amount("$5");
  CHECK(amount.client.put("NegativeType", vrBracketed) == S_OK);
  CHECK(amount.object.GetFieldFormat()->currency->negativeType == vrBracketed);
  CHECK(amount.object.GetFieldFormat()->number->negativeType == vrLeadingMinus);
}

TEST_CASE("A date takes the region's long or short form at once, also one that had a form of its own") {
  ShownField shown("CurrentDate");
  // The same field serves both passes. The second gives it a short month after the first has ended
  // on the short date, and the region's form must still replace that month.
  for (bool departed : {false, true}) {
    CAPTURE(departed);
    if (departed) CHECK(shown.client.put("MonthType", vrShortMonth) == S_OK);
    CHECK(shown.client.put("DateWindowsDefaultType", vrUsingWindowsLongDate) == S_OK);
    CHECK(shown.number("MonthType") == vrLongMonth);
    CHECK(shown.client.put("DateWindowsDefaultType", vrUsingWindowsShortDate) == S_OK);
    CHECK(shown.number("MonthType") == vrNumericMonth);
  }
}

TEST_CASE("A number that is to have a currency symbol gets the region's, unless it has its own") {
  ShownField shown("5");
  // Emptied first, so that putting a symbol type has to fetch the region's symbol, $ here. Once F
  // is in place, another type leaves the text alone.
  CHECK(shown.client.put("CurrencySymbol", "") == S_OK);
  CHECK(shown.client.put("CurrencySymbolType", vrCSTFixedSymbol) == S_OK);
  CHECK(shown.client("CurrencySymbol").text() == "$");
  CHECK(shown.client.put("CurrencySymbol", "F") == S_OK);
  CHECK(shown.client.put("CurrencySymbolType", vrCSTFloatingSymbol) == S_OK);
  CHECK(shown.client("CurrencySymbol").text() == "F");
}

TEST_CASE("A number's new currency symbol stands where the region has it, unless a client has placed it") {
  // placed is the position a client puts before the symbol arrives. Without one, the region's
  // position is expected.
  const struct {
    std::optional<VRCurrencyPositionType> placed;
    VRCurrencyPositionType shown;
  } cases[] = {
      {{}, vrLeadingCurrencyOutsideNegative},
      {vrTrailingCurrencyInsideNegative, vrTrailingCurrencyInsideNegative},
      {vrTrailingCurrencyOutsideNegative, vrTrailingCurrencyOutsideNegative},
  };
  for (const auto& c : cases) {
    ShownField shown("5");
    CHECK(shown.client.put("CurrencySymbol", "") == S_OK);
    // This has to come before the symbol type, since that put brings in the symbol and, if none
    // was chosen, its position.
    if (c.placed) CHECK(shown.client.put("CurrencyPositionType", *c.placed) == S_OK);
    CHECK(shown.client.put("CurrencySymbolType", vrCSTFixedSymbol) == S_OK);
    CHECK(shown.number("CurrencyPositionType") == c.shown);
  }
}

TEST_CASE("A format refuses what it does not know") {
  ShownField shown("5");
  // Drops whatever building the field recorded, so that an empty list at the end proves the
  // refused puts announced nothing.
  shown.report.changes.clear();
  // The last column is the value that must still stand. A number field answers for text and date
  // properties too. Calendar 13 is simply an invalid argument, while the Hebrew one is recognised
  // and refused with its own status.
  checkPuts(shown, {
                       {"NegativeType", 4, E_INVALIDARG, vrLeadingMinus},
                       {"TextFormat", 3, E_INVALIDARG, vrStandardText},
                       {"RoundingType", 0, E_INVALIDARG, vrRoundToHundredth},
                       {"DateCalendarType", 13, E_INVALIDARG, vrGregorianCalendar},
                       {"DateCalendarType", vrHebrewCalendar, automationStatus(error::calendarNotSupported),
                        vrGregorianCalendar},
                       {"MaxNumberOfLines", -1, automationStatus(error::invalidNegativeValue), 0},
                       {"HorAlignment", 5, automationStatus(error::invalidAlignment), vrDefaultAlign},
                       {"TextRotationAngle", 3, E_INVALIDARG, vrRotate0},
                       {"LeftIndent", INT32_MAX, E_INVALIDARG, 0},
                   });
  CHECK(shown.report.changes.empty());
}

TEST_CASE("Fewer decimals bring the rounding along") {
  ShownField shown("5");
  CHECK(shown.client.put("DecimalPlaces", 0) == S_OK);
  // The case above reads hundredths as this field's rounding before any accepted put, so the
  // change to whole units comes from the decimals alone.
  CHECK(shown.number("RoundingType") == vrRoundToUnit);
}

TEST_CASE("Lines stand a multiple of their height apart, or an exact length") {
  // The rows build on each other: an exact length of 240.9 is cut to 240, while a multiple such as
  // 1.5 keeps its fraction. The three refusals leave 240 standing until the last row sets 1.
  const struct {
    double spacing;
    VRLineSpacingType type;
    HRESULT status;
    double after;
  } kCalls[] = {
      {1.5, vrMultipleSpacing, S_OK, 1.5},           {240.9, vrExactSpacing, S_OK, 240},
      {-1, vrExactSpacing, E_INVALIDARG, 240},       {1, VRLineSpacingType(2), E_INVALIDARG, 240},
      {40000, vrMultipleSpacing, E_INVALIDARG, 240}, {1, vrMultipleSpacing, S_OK, 1},
  };
  ShownField field("'a'");
  ShownText text("a");
  // A field and a text object must give the same answers, so both run through the same rows.
  for (const NamedClient* client : {&field.client, &text.client})
    for (auto& call : kCalls) {
      CAPTURE(call.spacing);
      CHECK(client->call("SetLineSpacing", {call.spacing, int32_t(call.type)}) == call.status);
      CHECK((*client)("LineSpacing").dblVal == call.after);
    }
}

TEST_CASE("A formula field takes another text, even one that does not compile") {
  ShownField shown("5");
  CHECK(shown.client.call("SetUnboundFieldSource", {"{Orders.Amount} * 2"}) == S_OK);
  // The sum lacks its right side, yet the text is accepted and kept as written. S_OK from this
  // call therefore does not mean that the formula compiles.
  CHECK(shown.client.call("SetUnboundFieldSource", {"5 +"}) == S_OK);
  CHECK(static_cast<RDFormulaFieldDefinition*>(shown.object.GetFieldDefinition())->GetFormulaText() == "5 +");
  // The syntax is a setting of the document, so it is changed before the puts. Under Basic, both a
  // bare field and an assignment to formula must compile.
  shown.report.document().formulaSyntax = FLSyntax::Basic;
  for (const char* text : {"{Orders.Amount}", "formula = 5"}) {
    CHECK(shown.client.call("SetUnboundFieldSource", {text}) == S_OK);
    CHECK(static_cast<RDFormulaFieldDefinition*>(shown.object.GetFieldDefinition())->IsCompiled());
  }
  // Once the object shows a database field instead of a formula, the call has no formula text to
  // replace and is refused.
  CHECK(!shown.object.SetFieldDefinition(&shown.report.field("Orders.Amount")));
  CHECK(shown.client.call("SetUnboundFieldSource", {"5"}) == automationStatus(error::fieldNotUnbound));
}

TEST_CASE("What a handler sets lasts for one printing, and nothing else changes while a report prints") {
  ShownField shown("5");
  const int32_t decimals = shown.number("DecimalPlaces"), colour = shown.number("TextColor");
  // The recorded changes and the modified flag are both reset, so that what is found after
  // printing comes from the printing itself.
  shown.report.changes.clear();
  shown.report.document().SetModified(false);
  // The first callback may set values for this printing. By the second they are fixed:
  // DecimalPlaces reads 5, putting 5 again passes, and putting 4 is denied.
  shown.print(
      [&] {
        CHECK(shown.client.put("DecimalPlaces", 5) == S_OK);
        CHECK(shown.client.put("TextColor", 0x0000FF) == S_OK);
        CHECK(shown.client.put("BackColor", 0x00FFFF) == S_OK);
        CHECK(shown.client.put("Suppress", true) == S_OK);
        CHECK(shown.client.put("Top", 5000) == S_OK);
        // Unlike the single properties above, returning to the system's format is refused even in
        // the first callback.
        CHECK(shown.client.put("UseSystemDefaults", true) == E_ACCESSDENIED);
      },
      [&] {
        CHECK(shown.number("DecimalPlaces") == 5);
        CHECK(shown.client.put("DecimalPlaces", 5) == S_OK);  // as it is
        CHECK(shown.client.put("DecimalPlaces", 4) == E_ACCESSDENIED);
        CHECK(shown.client.put("TextColor", 0x00FF00) == E_ACCESSDENIED);
      });
  CHECK(shown.report.changes.empty());
  CHECK(!shown.report.document().IsModified());
  // The values from before the printing are back, although nothing here put them back.
  CHECK(shown.number("DecimalPlaces") == decimals);
  CHECK(shown.number("TextColor") == colour);
}
