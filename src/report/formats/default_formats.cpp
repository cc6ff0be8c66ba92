// The user's choices lie in the options group "NewObject". A value's name is that of the kind and, right
// behind it, that of the attribute: "CurrencyDecimalPlaces", "DateTimeHourType". Enumerations are stored as
// words.
#include "report/formats/default_formats.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <variant>

#include "framework/app/system.h"
#include "framework/options/options.h"
#include "platform/base/enum_size.h"
#include "platform/system/locale.h"
#include "platform/system/picture_parts.h"
#include "platform/system/registry_view.h"

namespace vr {
namespace {

// Once it is set, GetInstance reads it without a lock; creating, saving and releasing take
// instanceMutex.
std::atomic<RDDefaultFieldFormats*> instance = nullptr;  // owns it
std::mutex instanceMutex;

void makeWhole(RDNumericFieldFormatInstance& number) {
  number.SetDecimalPlaces(0);
  number.SetRoundingType(vrRoundToUnit);
}

// ---- The regional settings

std::string regionalText(std::string_view name, std::string_view usual) {
  std::string text = QMGetProfileString("Intl", name, usual);
  // Removes one pair of quotes around the text, so "," in quotes becomes a bare comma. A lone
  // quote stays: without the size test it would count as both the front and the back one.
  const bool quoted = text.size() >= 2 && text.front() == '"' && text.back() == '"';
  return quoted ? text.substr(1, text.size() - 2) : text;
}

int32_t regionalNumber(std::string_view name, int32_t usual) {
  return QMGetProfileInt("Intl", name, usual);
}

std::optional<std::string> localeText(LocaleItem item) {
  return GetLocaleInfo(LOCALE_USER_DEFAULT, item);
}

RDNumericFieldFormatInstance regionalDigits(std::string_view nameOfDecimals) {
  RDNumericFieldFormatInstance format;
  format.allowFieldClipping = false;  // A number that has lost its first digits would be another one.
  format.SetRoundingType(vrRoundToTenBillionth);
  // Clamped before the cast, which would turn -1 into 65535 decimal places.
  format.SetDecimalPlaces(
      uint16_t(std::clamp<int32_t>(regionalNumber(nameOfDecimals, 2), 0, format.kMostDecimals)));
  format.useLeadingZero = regionalNumber("iLZero", 1) == 1;
  return format;
}

RDNumericFieldFormatInstance regionalNumberFormat() {
  RDNumericFieldFormatInstance number = regionalDigits("iDigits");
  // A missing mode, 0 and unknown modes end as brackets.
  const std::string mode = localeText(LOCALE_INEGNUMBER).value_or("");
  number.negativeType = mode == "1" || mode == "2"   ? vrLeadingMinus
                        : mode == "3" || mode == "4" ? vrTrailingMinus
                                                     : vrBracketed;
  number.decimalSymbol = regionalText("sDecimal", ".");
  // A missing separator means ungrouped digits here, whereas the member thousandsSeparator falls
  // back to a comma.
  number.thousandSymbol = regionalText("sThousand", "");
  number.thousandsSeparators = !number.thousandSymbol.empty();
  // The region's plain numbers carry no symbol. ShowCurrencySymbol and applySystemAmount take it
  // from the currency when one is wanted.
  number.currencySymbol.clear();
  return number;
}

// The "inside" positions are those that put the sign between the symbol and the digits.
struct NegativeAmount {
  VRNegativeType sign;
  VRCurrencyPositionType position;
};
// clang-format off
constexpr NegativeAmount kNegativeAmounts[] = {            // by iNegCurr
    {vrBracketed,     vrLeadingCurrencyOutsideNegative},   // ($1)
    {vrLeadingMinus,  vrLeadingCurrencyOutsideNegative},   // -$1
    {vrLeadingMinus,  vrLeadingCurrencyInsideNegative},    // $-1
    {vrTrailingMinus, vrLeadingCurrencyOutsideNegative},   // $1-
    {vrBracketed,     vrTrailingCurrencyOutsideNegative},  // (1$)
    {vrLeadingMinus,  vrTrailingCurrencyOutsideNegative},  // -1$
    {vrTrailingMinus, vrTrailingCurrencyInsideNegative},   // 1-$
    {vrTrailingMinus, vrTrailingCurrencyOutsideNegative},  // 1$-
    {vrLeadingMinus,  vrTrailingCurrencyOutsideNegative},  // -1 $
    {vrLeadingMinus,  vrLeadingCurrencyOutsideNegative},   // -$ 1
    {vrTrailingMinus, vrTrailingCurrencyOutsideNegative},  // 1 $-
    {vrTrailingMinus, vrLeadingCurrencyOutsideNegative},   // $ 1-
    {vrLeadingMinus,  vrLeadingCurrencyInsideNegative},    // $ -1
    {vrTrailingMinus, vrTrailingCurrencyInsideNegative},   // 1- $
    {vrBracketed,     vrLeadingCurrencyOutsideNegative},   // ($ 1)
    {vrBracketed,     vrTrailingCurrencyOutsideNegative},  // (1 $), and all forms that are unknown
};
// clang-format on

RDNumericFieldFormatInstance regionalCurrencyFormat() {
  constexpr int32_t kFirstFormWithBlank = 8, kBlankAfterSymbol = 2, kBlankBeforeSymbol = 3;
  RDNumericFieldFormatInstance currency = regionalDigits("iCurrDigits");
  // Form 5, -1$, gives a leading minus, a trailing symbol and, being below 8, a floating one. Form
  // 8, -1 $, differs just in its blank and gets a fixed symbol. If the setting is missing, form 0
  // applies.
  const int32_t form = regionalNumber("iNegCurr", 0);
  // A negative number is no form either: as a size_t it gets the last row.
  const NegativeAmount& negative = kNegativeAmounts[std::min(size_t(form), std::size(kNegativeAmounts) - 1)];
  currency.negativeType = negative.sign;
  currency.currencyPositionType = negative.position;
  currency.currencySymbolType = form < kFirstFormWithBlank ? vrCSTFloatingSymbol : vrCSTFixedSymbol;

  // The blank becomes part of the symbol: spacing 3 turns "kr" into " kr", spacing 2 turns "$"
  // into "$ ".
  const int32_t spacing = regionalNumber("iCurrency", 0);
  currency.currencySymbol = (spacing == kBlankBeforeSymbol ? " " : "") + regionalText("sCurrency", "$") +
                            (spacing == kBlankAfterSymbol ? " " : "");
  // Amounts may have separators of their own. If the system gives none, those of a new format
  // stay.
  currency.thousandSymbol = localeText(LOCALE_SMONTHOUSANDSEP).value_or(currency.thousandSymbol);
  currency.decimalSymbol = localeText(LOCALE_SMONDECIMALSEP).value_or(currency.decimalSymbol);
  return currency;
}

RDDateFieldFormatInstance regionalDateFormat(LocaleItem item, std::string_view usual,
                                             VRDateWindowsDefaultType type) {
  RDDateFieldFormatInstance date;
  const auto picture = localeText(item);
  // A picture that is missing or can't be applied gives way to the usual one. The second result
  // isn't tested, so `usual` must be a valid picture.
  if (!picture || !date.ApplyWindowsPicture(*picture)) date.ApplyWindowsPicture(usual);
  date.windowsDefaultType = type;
  return date;
}

// The picture up to its last part. For a unit behind that, as in "H:mm:ss 'ч'.", formats have no place.
std::string_view withoutLastUnit(std::string_view picture) {
  // `end` moves behind each run of time letters, while the text in between is passed over. For
  // "H:mm:ss" with a unit behind it, `end` goes 1, 4, 7, and the unit is cut off; "h:mm tt" stays
  // whole. A picture without such letters gives an empty view. The view points into the argument,
  // which must outlive it.
  constexpr std::string_view kLetters = "hHmst";
  size_t end = 0;
  for (std::string_view rest = picture; !rest.empty(); takeLiteral(rest, kLetters)) {
    if (kLetters.find(rest[0]) == kLetters.npos) continue;
    takeRun(rest);
    end = picture.size() - rest.size();
  }
  return picture.substr(0, end);
}

RDTimeFieldFormatInstance regionalTimeFormat() {
  constexpr const char* kUsual = "hh:mm:ss";
  RDTimeFieldFormatInstance time;
  const std::string picture = localeText(LOCALE_STIMEFORMAT).value_or(kUsual);
  if (!time.ParseTimePicture(withoutLastUnit(picture))) time.ParseTimePicture(kUsual);
  time.amString = regionalText("s1159", "AM");
  time.pmString = regionalText("s2359", "PM");
  return time;
}

// ---- The user's choices

constexpr char kSection[] = "NewObject";

// One value as it is stored. Save compares choices to find what has changed since loading. A type
// added to the variant needs an overload in SaveChoice.
struct Choice {
  std::string name;
  std::variant<bool, int16_t, int32_t, std::string> value;
  bool operator==(const Choice&) const = default;
};

struct SaveChoice {
  const std::string& name;
  void operator()(bool v) const { SaveProfileFlag(kSection, name, v); }
  void operator()(int16_t v) const { SaveProfileShort(kSection, name, v); }
  void operator()(int32_t v) const { SaveProfileInt(kSection, name, v); }
  void operator()(const std::string& v) const { SaveProfileString(kSection, name, v); }
};

// Reads the values of one kind, or lists them as they are stored. What is not stored, or makes no sense,
// stays as it is.
class Choices {
 public:
  // Without a list the functions read, with one they collect. One transfer function thus describes
  // a kind for both directions, and names and words can't drift apart. The list has the sequence
  // of the calls, on which Save relies when it compares lists by index.
  explicit Choices(std::string_view kind, std::vector<Choice>* list = nullptr) : kind_(kind), list_(list) {}
  bool isReading() const { return !list_; }

  void value(const char* key, bool& v) const { transfer(key, v, ReadProfileFlag); }
  void value(const char* key, int16_t& v) const { transfer(key, v, ReadProfileShort); }
  void value(const char* key, int32_t& v) const { transfer(key, v, ReadProfileInt); }
  void value(const char* key, std::string& v) const { transfer(key, v, ReadProfileString); }

  template <class Enumeration>
  void word(const char* key, Enumeration& v, std::initializer_list<const char*> words, int first = 0) const {
    // An enumeration may begin at `first`: the third calendar word stands for vrGregorianCalendar
    // + 2. An unknown word gives a negative index and leaves `v` alone. The subtraction is
    // unsigned because a signed one could overflow on odd values.
    std::string text = GetOptionWord(int(uint32_t(v) - uint32_t(first)), words);
    value(key, text);
    if (const int found = FindOptionWord(text, words); found >= 0) v = Enumeration(first + found);
  }

 private:
  void transfer(const char* key, auto& v, auto read) const {
    std::string name = std::string(kind_) + key;
    if (list_)
      list_->push_back({std::move(name), v});
    else
      read(kSection, name, v);
  }
  std::string_view kind_;
  std::vector<Choice>* list_;
};

void transfer(const Choices& c, RDCommonFieldFormatInstance& v) {
  c.value("SuppressIfDuplicate", v.suppressIfDuplicated);
  c.value("UseSystemDefaults", v.useSystemDefaults);
}

void transfer(const Choices& c, RDNumericFieldFormatInstance& v) {
  c.value("AccountingFormat", v.accountingFormat);
  c.value("SuppressIfZero", v.suppressIfZero);
  c.word("NegativeType", v.negativeType, {"None", "Leading", "Trailing", "Bracketed"});
  c.value("ReverseSign", v.displayReverseSign);
  c.value("ThousandSeparator", v.thousandsSeparators);
  c.value("LeadingZero", v.useLeadingZero);

  // The options hold a signed number. A negative one is ignored, as the cast back would make a
  // huge count of it.
  auto decimals = int16_t(v.decimalPlaces);
  c.value("DecimalPlaces", decimals);
  if (decimals >= 0) v.SetDecimalPlaces(uint16_t(decimals));
  int32_t rounding = v.roundingType;
  c.word("RoundingType", rounding,
         {"None", "0.0000000001", "0.000000001", "0.00000001", "0.0000001", "0.000001", "0.00001", "0.0001",
          "0.001", "0.01", ".1", "1", "10", "100", "1000", "10000", "100000", "1000000"});
  v.SetRoundingType(rounding);

  c.word("SymbolType", v.currencySymbolType, {"None", "Fixed", "Float"});
  c.value("OneSymbolPerPage", v.useOneSymbolPerPage);
  // The position is one enumeration in the format but two flags in the options. Reading begins
  // with the present flags, so if just one is stored, the other half of the position stays.
  bool leading = v.IsCurrencyLeading(), inside = v.IsCurrencyInsideNegative();
  c.value("LeftCurrency", leading);
  c.value("CurrencyOutsideNegative", inside);  // despite its name
  v.SetCurrencyPosition(leading, inside);

  c.value("ThousandSymbol", v.thousandSymbol);
  c.value("DecimalSymbol", v.decimalSymbol);
  c.value("Symbol", v.currencySymbol);
  c.value("FieldClipping", v.allowFieldClipping);  // Earlier programs left "Yes" as "AllowFieldClipping".
  c.value("ZeroValue", v.zeroValueString);
}

void transfer(const Choices& c, RDBooleanFieldFormatInstance& v) {
  c.word("OutputType", v.outputType, {"TrueFalse", "TF", "YesNo", "YN", "10"});
}

void transfer(const Choices& c, RDDateFieldFormatInstance& v) {
  const std::initializer_list<const char*> lengths = {"Short", "Long", "None"};
  // Skipped when listing, as Save would otherwise write the older names again.
  if (c.isReading()) {  // older names, over which the present ones win
    c.word("LeadingDayType", v.dayOfWeekType, lengths);
    c.value("LeadingDaySeparator", v.dayOfWeekSeparator);
  }
  c.word("WindowsDefaultType", v.windowsDefaultType, {"LongDate", "ShortDate", "None"});
  c.word("Order", v.order, {"YMD", "DMY", "MDY"});
  c.word("CalendarType", v.calendarType, {"Gregorian", "GregorianEnglish", "Japanese"}, vrGregorianCalendar);
  c.word("EraType", v.eraType, lengths);
  c.word("YearType", v.yearType, lengths);
  c.word("MonthType", v.monthType, {"Numeric", "Leading", "Short", "Long", "None"});
  c.word("DayType", v.dayType, {"Numeric", "Leading", "None"});
  c.word("DayOfWeekType", v.dayOfWeekType, lengths);
  c.value("Separator0", v.prefixSeparator);
  c.value("Separator1", v.firstSeparator);
  c.value("Separator2", v.secondSeparator);
  c.value("Separator3", v.suffixSeparator);
  c.value("DayOfWeekSeparator", v.dayOfWeekSeparator);
  c.word("DayOfWeekPosition", v.dayOfWeekPosition, {"Leading", "Trailing"});
}

void transfer(const Choices& c, RDTimeFieldFormatInstance& v) {
  const std::initializer_list<const char*> digits = {"Numeric", "NoZero", "None"};
  c.word("TimeBase", v.timeBase, {"12Hour", "24Hour"});
  c.word("AMPMType", v.amPmType, {"Before", "After"});
  c.word("HourType", v.hourType, digits);
  c.word("MinuteType", v.minuteType, digits);
  c.word("SecondType", v.secondType, digits);
  c.value("PMString", v.pmString);
  c.value("AMString", v.amString);
  c.value("MinuteSecondSeparator", v.minuteSecondSeparator);
  c.value("HourMinuteSeparator", v.hourMinuteSeparator);
}

void transfer(const Choices& c, RDDateTimeFieldFormatInstance& v) {
  c.word("DateTimeOrder", v.order, {"DateThenTime", "TimeThenDate", "DateOnly", "TimeOnly"});
  c.value("SeparatorString", v.separator);
}

void transfer(const Choices& c, RDStringFieldFormatInstance& v) {
  c.word("WordWrap", v.wordWrap, {"Off", "On"});
  c.value("FirstLineIndent", v.firstLineIndent);
  c.value("LeftIndent", v.leftIndent);
  c.value("RightIndent", v.rightIndent);
  // Choice has no unsigned type. A limit of 40000 passes through the signed one as -25536 and
  // comes back as 40000.
  auto lines = int16_t(v.maxNumberOfLines);
  c.value("MaxNLines", lines);
  v.maxNumberOfLines = uint16_t(lines);
  c.word("TextInterpretation", v.textFormat, {"Uninterpreted", "RTF", "HTML"});
}

// Takes the values as a copy, since transfer writes into them even when it lists.
std::vector<Choice> listed(std::string_view kind, auto values) {
  std::vector<Choice> list;
  transfer(Choices(kind, &list), values);
  return list;
}

struct SavedKind {
  const char* name;
  FieldType type;
};
// WholeNumber is missing because Refresh derives it from Number. The names are the beginnings of
// stored names, so with a changed one the user's earlier choices would no longer be found.
constexpr SavedKind kSavedKinds[] = {
    {"Numeric", FieldType::Number},    {"Currency", FieldType::Currency}, {"Boolean", FieldType::Boolean},
    {"DateTime", FieldType::DateTime}, {"Date", FieldType::Date},         {"Time", FieldType::Time},
    {"Text", FieldType::String},
};

// Calls with the pointer to each member of a field format that matters for the type, but for the common one.
void forEachPartOf(FieldType type, auto visit) {
  // Currency is a numeric type too, so it is asked for first. A date-time has three parts: the
  // date, the time and the one that joins them. `visit` must be generic, as the member pointers
  // differ in type.
  if (type == FieldType::Currency)
    visit(&RDFieldFormat::currency);
  else if (IsNumericType(type))
    visit(&RDFieldFormat::number);
  if (type == FieldType::Boolean) visit(&RDFieldFormat::boolean);
  if (type == FieldType::Date || type == FieldType::DateTime) visit(&RDFieldFormat::date);
  if (type == FieldType::Time || type == FieldType::DateTime) visit(&RDFieldFormat::time);
  if (type == FieldType::DateTime) visit(&RDFieldFormat::dateTime);
  if (IsStringOrMemoType(type)) visit(&RDFieldFormat::string);
}

void forEachSavedPartOf(FieldType type, auto visit) {
  visit(&RDFieldFormat::common);
  forEachPartOf(type, visit);
}

}  // namespace

// ---- The one object

RDDefaultFieldFormats& RDDefaultFieldFormats::GetInstance() {
  if (RDDefaultFieldFormats* made = instance.load(std::memory_order_acquire)) return *made;
  std::lock_guard lock(instanceMutex);
  // Another thread may have created the object while this one waited, hence the second test. The
  // constructor runs with the mutex held, so nothing that it calls may call GetInstance: the mutex
  // isn't recursive, and the thread would block itself.
  if (!instance) instance = new RDDefaultFieldFormats;
  return *instance;
}

void RDDefaultFieldFormats::SaveIfCreated() {
  std::lock_guard lock(instanceMutex);
  // If nobody has asked for the object there is nothing to save, and it isn't created for that.
  // The lock keeps it from being released meanwhile.
  if (const RDDefaultFieldFormats* made = instance) made->Save();
}

void RDDefaultFieldFormats::ReleaseInstance() {
  std::lock_guard lock(instanceMutex);
  // Locals are destroyed in reverse order, so the object goes while the lock is still held.
  // References from GetInstance are invalid afterwards; a later call creates a new object, which
  // reads the settings again.
  const std::unique_ptr<RDDefaultFieldFormats> released(instance.exchange(nullptr));
}

// The sequence matters. Refresh needs the region's settings, and it needs Load before it, which
// tells which kinds follow the region. The snapshot in loaded_ comes last, because Save takes a
// difference from it for a change made since.
RDDefaultFieldFormats::RDDefaultFieldFormats() {
  const RegistryView view;
  readRegionalSettings();
  formats_[Number].number.edit().allowFieldClipping = false;
  formats_[Currency].currency.edit().allowFieldClipping = false;
  Load();
  Refresh();
  loaded_ = formats_;
}

void RDDefaultFieldFormats::readRegionalSettings() {
  system_.number.SetValues(regionalNumberFormat());
  system_.currency.SetValues(regionalCurrencyFormat());
  system_.date.SetValues(regionalDateFormat(LOCALE_SSHORTDATE, "yy-MM-dd", vrUsingWindowsShortDate));
  system_.time.SetValues(regionalTimeFormat());
  systemLongDate_.date.SetValues(
      regionalDateFormat(LOCALE_SLONGDATE, "dddd, MMMM d, yyyy", vrUsingWindowsLongDate));
  thousandsSeparator = regionalText("sThousand", ",");
  decimalSeparator = regionalText("sDecimal", ".");
  listSeparator = regionalText("sList", ";");
  measurementSystem =  // 1 stands for inches
      regionalNumber("iMeasure", 0) ? MeasurementSystem::Inches : MeasurementSystem::Centimetres;
}

// A format gathers its values when it is first asked for them, which several threads must not do at once.
void RDDefaultFieldFormats::publishValues() {
  // GetValues returns references into values_, so this must follow a change of formats_. The two
  // calls below discard their results; they make the system formats gather their values now.
  for (size_t kind = 0; kind < formats_.size(); ++kind) values_[kind] = *formats_[kind].values();
  system_.values();
  systemLongDate_.values();
}

// ---- By type

const RDFieldFormatInstance& defaultFormatFor(FieldType type) {
  return RDDefaultFieldFormats::GetInstance().GetValues(type);
}

// Types outside the table get None. GetFormatForValueType turns it into null, while GetValues uses
// it as an index, so values_ needs a place for it.
RDDefaultFieldFormats::Kind RDDefaultFieldFormats::kindOf(FieldType type) {
  // By FieldType.
  constexpr Kind kKinds[] = {WholeNumber, WholeNumber, WholeNumber, WholeNumber, WholeNumber, WholeNumber,
                             Number,      Currency,    Boolean,     Date,        Time,        Text,
                             Text,        Text,        None,        DateTime};
  static_assert(std::size(kKinds) == enumSize<FieldType>());
  return size_t(type) < std::size(kKinds) ? kKinds[size_t(type)] : None;
}

const RDFieldFormat* RDDefaultFieldFormats::GetFormatForValueType(FieldType type) const {
  return kindOf(type) == None ? nullptr : &formats_[kindOf(type)];
}

const RDFieldFormatInstance& RDDefaultFieldFormats::GetValues(FieldType type) const {
  return values_[kindOf(type)];
}

void RDDefaultFieldFormats::CopyDefaultInto(RDFieldFormat& format, FieldType type) const {
  const RDFieldFormat* usual = GetFormatForValueType(type);
  if (!usual) return;
  ApplyDefaultsForValueType(*usual, format, type);
  format.common = usual->common;
}

// The format counts at once, but reaches the registry only through Save. One stored for an integer
// type lasts until the next Refresh, which derives WholeNumber from Number again.
void RDDefaultFieldFormats::StoreDefault(const RDFieldFormat& format, FieldType type) {
  if (kindOf(type) == None) return;
  formats_[kindOf(type)] = format;
  publishValues();
}

void RDDefaultFieldFormats::ApplyDefaultsForValueType(const RDFieldFormat& source, RDFieldFormat& target,
                                                      FieldType type) {
  // The common part of the target stays; CopyDefaultInto copies it separately. The source may be a
  // format for numbers with decimals, so integers are made whole afterwards.
  forEachPartOf(type, [&](auto part) { target.*part = source.*part; });
  if (IsIntegerType(type) && (target.number->decimalPlaces || target.number->roundingType != vrRoundToUnit))
    makeWhole(target.number.edit());
}

// ---- Following the region

void RDDefaultFieldFormats::applySystemAmount(RDNumericFieldFormat& format, FieldType type) const {
  // Begins with the system's values and puts back what the region doesn't decide: suppressing
  // zeros, clipping and showing the symbol once per page.
  const RDNumericFieldFormat& system = type == FieldType::Currency ? system_.currency : system_.number;
  RDNumericFieldFormatInstance values = *system;
  // The rounding that belongs to 2 decimal places is vrRoundToUnit - 2, to a hundredth. A format
  // with 2 places that rounds to thousands has a rounding of its own, which is kept, while the
  // places come from the system.
  if (IsIntegerType(type)) {
    makeWhole(values);
  } else if (format->roundingType != vrRoundToUnit - format->decimalPlaces) {
    // A rounding of its own stays, as far as the decimal places of the system allow.
    values.SetRoundingType(format->roundingType);
    values.SetDecimalPlaces(system->decimalPlaces);
  }
  values.suppressIfZero = format->suppressIfZero;
  values.allowFieldClipping = format->allowFieldClipping;
  values.useOneSymbolPerPage = format->useOneSymbolPerPage;
  // The system's plain number has an empty symbol, so a number that shows one borrows type, text
  // and position from the currency.
  if (type != FieldType::Currency && format->currencySymbolType != vrCSTNoSymbol) {
    values.currencySymbolType = system_.currency->currencySymbolType;
    values.currencySymbol = system_.currency->currencySymbol;
    values.currencyPositionType = system_.currency->currencyPositionType;
  }
  // Must come after the last read of `format`. The assignment takes its formulas away as well;
  // SetValues then puts back the values that differ.
  format = system;
  if (values != *system) format.SetValues(std::move(values));
}

void RDDefaultFieldFormats::ApplySystemDefaults(RDFieldFormat& format, FieldType type) const {
  if (IsNumericType(type))
    applySystemAmount(type == FieldType::Currency ? format.currency : format.number, type);
  // A long date stays long. Other dates get the short one, even if they followed no system format
  // before.
  if (type == FieldType::Date || type == FieldType::DateTime)
    format.date =
        (format.date->windowsDefaultType == vrUsingWindowsLongDate ? systemLongDate_ : system_).date;
  if (type == FieldType::Time || type == FieldType::DateTime) format.time = system_.time;
  if (type == FieldType::DateTime) {  // the region has no order and no separator: only the formulas go
    const RDDateTimeFieldFormatInstance own = *format.dateTime;
    format.dateTime = system_.dateTime;
    format.dateTime.SetValues(own);
  }
  // The flag makes later calls of Refresh keep the format in step with the region.
  if (!format.common->useSystemDefaults) format.common.edit().useSystemDefaults = true;
}

// Applies what readRegionalSettings has left in system_ and systemLongDate_; it doesn't read the
// settings anew.
void RDDefaultFieldFormats::Refresh() {
  RDNumericFieldFormat& number = formats_[Number].number;
  // Whether and how numbers show a symbol is the user's choice; the region says only which one.
  const VRCurrencySymbolType symbolType = number->currencySymbolType;
  for (const SavedKind& saved : kSavedKinds) {
    RDFieldFormat& format = formats_[kindOf(saved.type)];
    if (format.common->useSystemDefaults) ApplySystemDefaults(format, saved.type);
  }
  // applySystemAmount gives a number with a symbol the currency's type, for example a floating
  // symbol in place of a fixed one.
  if (number->currencySymbolType != symbolType) number.edit().currencySymbolType = symbolType;
  // Comes after the loop, so that whole numbers get the region's separators too.
  formats_[WholeNumber] = formats_[Number];
  makeWhole(formats_[WholeNumber].number.edit());
  publishValues();
}

// ---- The registry

void RDDefaultFieldFormats::Load() {
  // Reads over the present values, so a choice that isn't stored keeps what the constructor or an
  // earlier call has set. loaded_ isn't touched.
  for (const SavedKind& saved : kSavedKinds) {
    RDFieldFormat& format = formats_[kindOf(saved.type)];
    forEachSavedPartOf(saved.type, [&](auto part) { transfer(Choices(saved.name), (format.*part).edit()); });
  }
  publishValues();
}

void RDDefaultFieldFormats::Save() const {
  saveTogether([&] {
    for (const SavedKind& saved : kSavedKinds) {
      const RDFieldFormat &own = formats_[kindOf(saved.type)], &loaded = loaded_[kindOf(saved.type)];
      // Who no longer follows the region keeps what it gave.
      const bool followsAsBefore = own.common->useSystemDefaults == loaded.common->useSystemDefaults;
      forEachSavedPartOf(saved.type, [&](auto part) {
        // Begins as a copy of the present values, so a choice that isn't stored yet is written as
        // it is here.
        auto stored = *(own.*part);  // Another program may have changed it since.
        transfer(Choices(saved.name), stored);
        const auto before = listed(saved.name, *(loaded.*part)), now = listed(saved.name, *(own.*part)),
                   others = listed(saved.name, stored);
        for (size_t i = 0; i < now.size(); ++i) {
          // Say 2 decimal places were loaded, there are still 2 here, and another program has
          // stored 3: the 3 stays. With 4 here, 4 is written. If following the region was switched
          // on or off, the present values are written throughout.
          const Choice& kept = followsAsBefore && now[i] == before[i] ? others[i] : now[i];
          std::visit(SaveChoice{kept.name}, kept.value);
        }
      });
    }
  });
}

void ShowCurrencySymbol(RDNumericFieldFormatInstance& number, VRCurrencySymbolType type) {
  number.currencySymbolType = type;
  if (type == vrCSTNoSymbol || !number.currencySymbol.empty()) return;
  // Creates the defaults if need be, so the constructor of RDDefaultFieldFormats must not get
  // here.
  const RDFieldFormat& system = RDDefaultFieldFormats::GetInstance().GetSystemFormat();
  // A position equal to that of the system's plain numbers counts as not chosen, and the
  // currency's replaces it; a different one stays.
  if (number.currencyPositionType == system.number->currencyPositionType)
    number.currencyPositionType = system.currency->currencyPositionType;
  number.currencySymbol = system.currency->currencySymbol;
}

}  // namespace vr
