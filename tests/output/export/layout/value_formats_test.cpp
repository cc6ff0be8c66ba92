/*
 * Sends field formats through the records that export libraries see and back again.
 * ResolvedFieldFormat fills a set of records from a format, and ApplyRecord writes one record into
 * another format, choosing the part to change by the field's type. The page records, which a
 * library fills in itself, go through ApplyRecord alone. What a record doesn't cover must come out
 * with its default.
 */
#include "output/export/layout/resolved_formats.h"

using namespace vr;

namespace {

// V is named by the caller, which lets the values be written as a braced list with named members.
template <class V>
std::shared_ptr<const V> part(V values) {
  return std::make_shared<V>(std::move(values));
}

}  // namespace

TEST_CASE("Libraries get the rounding in numbers of their own, and hand it back in them") {
  // The stored rounding goes out as told and comes back as taken. For example, vrRoundToMillionth
  // goes out as 13 and returns unchanged, while 99 goes out as 0, which is read as
  // vrRoundToTenBillionth.
  const struct {
    int32_t stored, told, taken;
  } kCases[] = {
      {vrRoundToTenBillionth, 17, vrRoundToTenBillionth},
      {vrRoundToMillionth, 13, vrRoundToMillionth},
      {vrRoundToHundredThousandth, 1, vrRoundToHundredThousandth},
      {vrRoundToUnit, 6, vrRoundToUnit},
      {vrRoundToMillion, 12, vrRoundToMillion},
      {99, 0, vrRoundToTenBillionth},  // no code
  };
  for (auto& one : kCases) {
    CAPTURE(one.stored);
    auto values = std::make_shared<RDFieldFormatInstance>();
    values->number =
        part<RDNumericFieldFormatInstance>({.decimalPlaces = 10, .roundingType = VRRoundingType(one.stored)});
    ResolvedFieldFormat resolved;
    const ExportFieldFormatSet& set = resolved.Fill(values, FieldType::Number);
    CHECK(set.number->roundingType.value == one.told);

    RDFieldFormatInstance changed;
    // Starts from defaults, so the rounding found in it afterwards comes from the record.
    ApplyRecord(*set.number, FieldType::Number, true, changed);
    CHECK(changed.number->roundingType == one.taken);
  }
}

TEST_CASE("A format that a library hands back changes the part of its field's type") {
  auto values = std::make_shared<RDFieldFormatInstance>();
  values->number =
      part<RDNumericFieldFormatInstance>({.negativeType = vrBracketed,
                                          .displayReverseSign = true,
                                          .decimalPlaces = 3,
                                          .roundingType = vrRoundToThousandth,
                                          .currencyPositionType = vrTrailingCurrencyOutsideNegative,
                                          .thousandSymbol = "’",
                                          .zeroValueString = "none"});
  values->currency = part<RDNumericFieldFormatInstance>({.currencySymbol = "€"});
  values->boolean = part<RDBooleanFieldFormatInstance>({vrYesOrNo});
  values->date = part<RDDateFieldFormatInstance>({.order = vrDayMonthYear, .firstSeparator = "."});
  values->time = part<RDTimeFieldFormatInstance>({.timeBase = vr24Hour, .hourMinuteSeparator = "h"});
  values->dateTime = part<RDDateTimeFieldFormatInstance>({DateTimeOrder::TimeOnly, "T"});
  values->string = part<RDStringFieldFormatInstance>({.wordWrap = false, .maxNumberOfLines = 7});

  ResolvedFieldFormat resolved;
  // The slot picks the record to send back, and it must be one that Fill provides for the type,
  // since it is dereferenced unchecked. The same resolved object serves each call, so a record has
  // to be applied before the next Fill.
  const auto roundTrip = [&](FieldType type, auto slot, bool embedded = true) {
    RDFieldFormatInstance changed;
    ApplyRecord(*(resolved.Fill(values, type).*slot), type, embedded, changed);
    return changed;
  };
  using Set = ExportFieldFormatSet;
  CHECK(*roundTrip(FieldType::Int32s, &Set::number).number == *values->number);
  // Money travels in the number record too, but is read from the currency part and written back to
  // it.
  CHECK(*roundTrip(FieldType::Currency, &Set::number).currency == *values->currency);
  CHECK(*roundTrip(FieldType::Boolean, &Set::boolean).boolean == *values->boolean);
  CHECK(*roundTrip(FieldType::Date, &Set::date).date == *values->date);
  CHECK(*roundTrip(FieldType::Time, &Set::time).time == *values->time);
  CHECK(*roundTrip(FieldType::DateTime, &Set::dateTime).dateTime == *values->dateTime);
  CHECK(*roundTrip(FieldType::PersistentMemo, &Set::string).string == *values->string);
  // A blob does get a string record, yet the part comes back with its defaults and not with the 7
  // lines set above.
  CHECK(*roundTrip(FieldType::Blob, &Set::string).string == RDStringFieldFormatInstance());

  // A field outside of texts keeps its own sign and text for zero.
  const RDFieldFormatInstance outside = roundTrip(FieldType::Number, &Set::number, false);
  CHECK(outside.number->decimalPlaces == 3);
  CHECK(!outside.number->displayReverseSign);
  CHECK(outside.number->zeroValueString == kDefaultFormatName);

  // A date-time has the formats of both its halves.
  const Set& set = resolved.Fill(values, FieldType::DateTime);
  CHECK(std::string(set.date->firstSeparator.value) == ".");
  CHECK(std::string(set.time->hourMinuteSeparator.value) == "h");
}

TEST_CASE("A library's page format changes what a page shows") {
  RDFieldFormatInstance format;
  ExportPageNumberFormat number{};
  // The size tells ApplyRecord how much of the record is filled in.
  number.size = sizeof number;
  number.negativeType = 9;  // no code
  number.decimalPlaces = 1;
  number.roundingType = 5;  // to a tenth
  number.currencyInsideNegative = 1;
  // The separator is a single character code here and becomes a UTF-8 text in the format. The
  // decimal symbol was left at 0 and becomes an empty text.
  number.thousandSymbol = 0x2019;
  number.currencySymbol = "kr";
  ApplyRecord(number, FieldType::Currency, format);
  CHECK(format.currency->negativeType == vrNotNegative);
  CHECK(format.currency->decimalPlaces == 1);
  CHECK(format.currency->roundingType == vrRoundToTenth);
  CHECK(format.currency->currencyPositionType == vrTrailingCurrencyInsideNegative);
  CHECK(format.currency->thousandSymbol == "’");
  CHECK(format.currency->decimalSymbol == "");
  CHECK(format.currency->currencySymbol == "kr");
  // The field is a currency, so the number part must stay untouched.
  CHECK(*format.number == RDNumericFieldFormatInstance());

  // An older library's record ends before the separators.
  ExportPageDateFormat date{};
  date.size = reinterpret_cast<char*>(&date.firstSeparator) - reinterpret_cast<char*>(&date);
  date.order = vrMonthDayYear;
  // This pointer can't be read. The test gets past ApplyRecord only if the size is heeded before
  // the separator is touched.
  date.firstSeparator = reinterpret_cast<const char*>(1);
  ApplyRecord(date, FieldType::Time, format);
  CHECK(format.date->order == vrMonthDayYear);
  CHECK(format.date->firstSeparator == "");
}
