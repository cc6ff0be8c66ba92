/*
 * Reads the place and format of an element, and then its border if one follows, into plain
 * structures, whose ApplyTo methods later put them onto the formats of a new object. Reading goes
 * from front to back, so where a value lies depends on all that was taken before it, and the
 * length of the record decides how much room the texts have. Stored codes for alignment, rounding
 * and colour are translated while reading, which leaves ApplyTo to copy values and to decide what
 * depends on the type of the field.
 */
#include "engine/older/field_element.h"

#include "engine/older/next_record.h"
#include "report/formats/border.h"
#include "report/formats/system_formats.h"

namespace vr::older {
namespace {

constexpr size_t kBorderLength = 22;

// The two forms are the same but for the room of the texts, and the end.
struct ElementForm {
  size_t length;
  size_t currencySymbol, firstSeparator, secondSeparator;
  bool tellsLines;
};
// The texts take 5 + 6 + 8 = 19 bytes in the first form and 3 in the second, which accounts for
// the 16 bytes between 80 and 64. Both forms therefore end with four bytes after the seconds, but
// only the first gives them a meaning.
constexpr ElementForm kForms[] = {{80, 5, 6, 8, true}, {64, 1, 1, 1, false}};

constexpr int32_t kStoredDecimal = 4, kDecimal = 5;              // alignments of object formats
constexpr uint16_t kSymbolOnlyForCurrency = 1 << 15;             // in the type of the currency symbol
constexpr int32_t kSingleLineWidth = 40, kDoubleLineWidth = 80;  // twips
constexpr Color kWhite{0xFFFFFF};                                // it stood for no colour

// Roundings are stored as 1 to a tenth, 2 to a unit, 3 to ten, up to 8 to a million; and 9 to a hundredth, 10
// to a thousandth, and so on.
uint16_t roundingCodeFor(uint8_t decimalPlaces) {
  // One place has a code of its own. From two places on the code is the number plus 7, so 2 gives
  // 9 and 10 gives 17. No places, or more than ten, round to a unit.
  if (decimalPlaces == 1) return 1;
  return decimalPlaces >= 2 && decimalPlaces <= 10 ? uint16_t(decimalPlaces + 7) : 2;
}

// The enumeration runs from fine to coarse, so codes 1 to 8 count upwards from a tenth and codes 9
// to 16 count downwards from a hundredth. Code 10 is one step below a hundredth, a thousandth.
// Code 17, which ten decimal places give, lies outside both ranges and ends at a ten-billionth, as
// does a 0 that was not replaced before.
VRRoundingType roundingOf(uint16_t code) {
  if (code >= 1 && code <= 8) return VRRoundingType(vrRoundToTenth + code - 1);
  return code >= 9 && code <= 16 ? VRRoundingType(vrRoundToHundredth - (code - 9)) : vrRoundToTenBillionth;
}

// Has no offsets: the order of the calls is the layout of the record. Words without a use must be
// taken too, or all that follows shifts.
class ElementReader : public ByteReader {
 public:
  using ByteReader::ByteReader;
  uint16_t word() { return number<uint16_t>(); }
  bool flag() { return word() != 0; }
  template <class E>
  E choice() {
    return E(word());
  }
  // Takes the whole room even where the text is shorter, so that the next value is read from its
  // right place.
  std::string text(size_t room) { return fromCodePage(withoutEnd(take(room))); }
};

int32_t widthOf(VRLineStyle style) {
  if (style == vrLSNoLine) return 0;
  return style == vrLSDoubleLine ? kDoubleLineWidth : kSingleLineWidth;
}

}  // namespace

ErrorCode readFieldElement(QMTLVFile& stream, uint16_t tag, bool beforeVersion2, FieldElement& element) {
  std::string data;
  if (auto e = readRecord(stream, tag, data)) return e;
  // The length alone tells the forms apart. Any other length is refused before a value is read.
  const auto form = std::ranges::find(kForms, data.size(), &ElementForm::length);
  if (form == std::end(kForms)) return QMSetError(error::invalidTlvRecord);
  const bool isOlder = !form->tellsLines;

  ElementReader in(data);
  // The caller's element may hold older values, and the shorter form returns before it sets the
  // lines, so everything starts from its defaults.
  element = {};
  element.left = in.word();
  element.width = in.word();
  element.suppressIfDuplicated = in.flag();
  element.suppress = in.flag();
  element.alignment = in.word();
  // The only alignment whose number differs between the file and object formats; the others are
  // kept as they are.
  if (element.alignment == kStoredDecimal) element.alignment = kDecimal;
  element.useSystemDefaults = in.flag();

  FieldElement::Amount& amount = element.amount;
  amount.suppressIfZero = in.flag();
  amount.negativeType = in.choice<VRNegativeType>();
  amount.thousandsSeparators = in.flag();
  amount.useLeadingZero = in.flag();
  amount.decimalPlaces = in.number<uint8_t>();
  uint16_t rounding = in.word();
  // Needs the decimal places, which is why they are read first. With 2 places a missing rounding
  // becomes code 9, a hundredth. In a newer file with the longer form a 0 stays, and roundingOf
  // makes it the finest rounding.
  if (!rounding && (isOlder || beforeVersion2)) rounding = roundingCodeFor(amount.decimalPlaces);
  amount.rounding = roundingOf(rounding);
  const uint16_t symbolType = in.word();
  // The highest bit is a flag and not part of the type, so it is masked out here. The shorter form
  // counts as having it set.
  amount.symbolType = VRCurrencySymbolType(symbolType & ~kSymbolOnlyForCurrency);
  amount.symbolOnlyForCurrency = isOlder || symbolType & kSymbolOnlyForCurrency;
  in.word();  // unused
  amount.useOneSymbolPerPage = in.flag();
  amount.symbolLeading = in.flag();
  amount.symbolInsideNegative = in.flag();
  amount.thousandSymbol = in.text(1);
  amount.decimalSymbol = in.text(1);
  amount.currencySymbol = in.text(form->currencySymbol);

  element.booleanType = in.choice<VRBooleanOutputType>();
  FieldElement::Date& date = element.date;
  date.order = in.choice<VRDateOrder>();
  date.day = in.choice<VRDayType>();
  date.month = in.choice<VRMonthType>();
  date.year = in.choice<VRYearType>();
  date.firstSeparator = in.text(form->firstSeparator);
  date.secondSeparator = in.text(form->secondSeparator);

  in.word();  // unused
  element.time.base = in.flag() ? vr24Hour : vr12Hour;
  // Both flags are taken even if no hour is shown, since the minutes come after them.
  const bool showsHour = in.flag(), hasLeadingZero = in.flag();
  element.time.hour = !showsHour ? vrNoHour : hasLeadingZero ? vrNumericHour : vrNumericHourNoLeadingZero;
  element.time.minute = in.flag() ? vrNumericMinute : vrNumericMinuteNoLeadingZero;
  element.time.second = in.flag() ? vrNumericNoSecond : vrNumericSecond;  // The flag hides the seconds.
  if (!form->tellsLines) return 0;
  element.lines = in.choice<TextLines>();
  element.mostLines = in.word();
  // An unknown choice also drops the limit that was stored with it.
  if (element.lines > TextLines::Multiple) {
    element.lines = TextLines::Default;
    element.mostLines = 0;
  }
  return 0;
}

void FieldElement::ApplyTo(RDFieldFormat& format, FieldType type) const {
  RDCommonFieldFormatInstance& common = format.common.edit();
  common.suppressIfDuplicated = suppressIfDuplicated;
  common.useSystemDefaults = useSystemDefaults;
  format.boolean.edit().outputType = booleanType;

  // A number and a currency format get the same values, whichever of them the field will use.
  for (RDNumericFieldFormat* part : {&format.number, &format.currency}) {
    RDNumericFieldFormatInstance& values = part->edit();
    values.suppressIfZero = amount.suppressIfZero;
    values.negativeType = amount.negativeType;
    values.thousandsSeparators = amount.thousandsSeparators;
    values.useLeadingZero = amount.useLeadingZero;
    values.SetDecimalPlaces(amount.decimalPlaces);
    values.SetRoundingType(amount.rounding);
    values.SetDecimalPlaces(amount.decimalPlaces);  // A finer rounding has raised them.
    // With the flag set, a field of type Number gets no symbol in either format, while a Currency
    // field gets it in both.
    const bool hasSymbol = !amount.symbolOnlyForCurrency || type == FieldType::Currency;
    values.currencySymbolType = hasSymbol ? amount.symbolType : vrCSTNoSymbol;
    values.useOneSymbolPerPage = amount.useOneSymbolPerPage;
    values.SetCurrencyPosition(amount.symbolLeading, amount.symbolInsideNegative);
    values.thousandSymbol = amount.thousandSymbol;
    values.decimalSymbol = amount.decimalSymbol;
    values.currencySymbol = amount.currencySymbol;
  }

  RDDateFieldFormatInstance& day = format.date.edit();
  day.windowsDefaultType = vrUsingWindowsShortDate;
  day.order = date.order;
  day.yearType = date.year;
  day.monthType = date.month;
  day.dayType = date.day;
  day.firstSeparator = date.firstSeparator;
  day.secondSeparator = date.secondSeparator;

  RDTimeFieldFormatInstance& clock = format.time.edit();
  clock.timeBase = time.base;
  clock.hourType = time.hour;
  clock.minuteType = time.minute;
  clock.secondType = time.second;

  RDStringFieldFormatInstance& text = format.string.edit();
  // The default differs by type: a string wraps only if it asks for multiple lines, a memo wraps
  // unless it asks for a single one. Other types keep the wrapping that the format had.
  if (type == FieldType::String) text.wordWrap = lines == TextLines::Multiple;
  if (IsMemoType(type)) text.wordWrap = lines != TextLines::Single;
  text.maxNumberOfLines = mostLines;
  // Has to come last, because it replaces values that were set above.
  if (useSystemDefaults) followSystem(format, type);
}

int32_t ElementBorder::GetLeftWidth() const {
  return widthOf(left);
}

// The shadow falls to the right, so only this side adds it: a double line with a shadow takes 80
// twips and kShadowWidth.
int32_t ElementBorder::GetRightWidth() const {
  return widthOf(right) + (dropShadow ? kShadowWidth : 0);
}

void ElementBorder::ApplyTo(RDAdornmentTypeInstance& border) const {
  border.leftLineStyle = left;
  border.rightLineStyle = right;
  border.topLineStyle = top;
  border.bottomLineStyle = bottom;
  border.tightHorizontal = tightHorizontal;
  border.dropShadow = dropShadow;
  border.borderColour = colour;
  border.backColour = backColour;
}

ErrorCode readElementBorder(QMTLVFile& stream, bool beforeVersion2, std::optional<ElementBorder>& border) {
  // Clears what an earlier element left behind, so that no border is told apart from one without
  // lines.
  border.reset();
  if (!isNext(stream, kElementExtension, kBorderLength)) return 0;
  std::string data;
  if (auto e = readRecord(stream, kElementExtension, data)) return e;
  ElementReader in(data);
  ElementBorder& read = border.emplace();
  // The file has the sides in this order. Four styles, three more words and two colours of 4 bytes
  // make up the 22 bytes.
  for (VRLineStyle* side : {&read.left, &read.right, &read.top, &read.bottom})
    *side = in.choice<VRLineStyle>();
  read.tightHorizontal = in.flag();
  in.word();  // unused
  read.dropShadow = in.flag();
  read.colour = Color(in.number<uint32_t>());
  read.backColour = cleanBackColour(Color(in.number<uint32_t>()));
  // Only in these files does white mean that there is no background. In later ones it is a real
  // colour and stays.
  if (beforeVersion2 && read.backColour == kWhite) read.backColour = kNoColour;
  return 0;
}

}  // namespace vr::older
