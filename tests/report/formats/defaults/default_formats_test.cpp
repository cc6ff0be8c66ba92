/*
 * Checks the formats that new fields start with, from the regional settings and from the user's
 * choices in the registry, down to the words on finished pages. The User fixture keeps the
 * registry in files of its own folder. The defaults are one shared object that is made when first
 * asked for, so a changed region or registry value counts only after restart(), and choices that
 * were not saved before it are lost. Several tests make a report in one region and show it in
 * another, to tell what belongs to the report from what belongs to its reader.
 */
#include "report/formats/default_formats.h"

#include <thread>

#include "framework/app/module_app.h"
#include "framework/base/date.h"
#include "framework/draw/font_manager.h"
#include "platform/ole/ole.h"
#include "platform/system/registry.h"
#include "report/commands/formats/new_field_object.h"
#include "report/commands/objects/insert_commands.h"
#include "report/fields/special_fields.h"
#include "report/formats/system_formats.h"
#include "report/formats/value_formatting.h"
#include "report/objects/field_object.h"
#include "support/cross_tab.h"
#include "support/folder.h"
#include "support/page_words.h"
#include "support/region.h"
#include "support/test_pch.h"
#include "support/test_report.h"
#include "values/format.h"

using namespace vr;

namespace {

constexpr const char* kChoices = "Software\\Maker\\Designer\\NewObject";
constexpr const char* kRegional = "Control Panel\\International";

// The folder is the first member and so is destroyed last, after the destructor has turned the
// registry away from the files in it.
struct User {
  TestFolder folder;
  QMModuleApp app;
  User() {
    // These two names are the middle of the path in kChoices. With others, the defaults would be
    // saved where the tests do not look.
    app.registryKey = "Maker";
    app.profileName = "Designer";
    useRegistryFiles(folder / "user", folder / "machine");
    // Drops a defaults object left by an earlier test, which would not know the new registry
    // files.
    restart();
  }
  ~User() {
    useRegistryFiles("", "");
    restart();
  }
  // The settings are reloaded and the shared object released, so the next call of defaults()
  // builds one from the new settings. References to the old object must not be used afterwards.
  static void restart() {
    reloadRegionalSettings();
    RDDefaultFieldFormats::ReleaseInstance();
  }
  // Restarts after each write, so choices that are not yet saved are lost. A test that needs them
  // writes with setRegistryValue instead.
  static void store(const char* key, const char* name, RegistryValue value) {
    setRegistryValue(HKEY_CURRENT_USER, key, name, value);
    restart();
  }
  static std::optional<RegistryValue> stored(const char* name) {
    return registryValue(HKEY_CURRENT_USER, kChoices, name);
  }
  static RDDefaultFieldFormats& defaults() { return RDDefaultFieldFormats::GetInstance(); }
  template <class T>
  static std::string shown(FieldType type, T value) {
    return FLValue::FormatWithDefaults(type, &value).value();
  }
};

// As the designer inserts them, beside each other.
void showInDetails(TestReport& report, std::initializer_list<RDFieldDefinition*> fields) {
  LogicalFont* font = report.definition().GetFontManager()->GetFont({.face = "Arial", .size = 200});
  int32_t left = 0;
  // Each object starts where the one before ends: 0, 3000, 6000. The section takes ownership, and
  // the object is placed through the reference that AddObject returns.
  for (RDFieldDefinition* field : fields) {
    std::unique_ptr<RDReportObject> object;
    must(makeFieldObject(report.details(), *field, font->GetKey(), object));
    report.details().AddObject(std::move(object)).SetRect({left, 0, left + 3000, 240});
    left += 3000;
  }
  report.details().SetHeight(240);
}

}  // namespace

TEST_CASE_FIXTURE(User, "the region gives the defaults") {
  const struct {
    const char* region;
    std::string whole, number, currency, date, time, both, longDate, list;
    MeasurementSystem measures;
  } cases[] = {
      {"en_US", "-1,234", "-1,234.50", "($1,234.50)", "3/5/2001", " 2:05:30PM", "3/5/2001   2:05:30PM",
       "Monday, March 5, 2001", ",", MeasurementSystem::Inches},
      {"de_DE", "-1.234", "-1.234,50", "-1.234,50 €", "05.03.2001", "14:05:30", "05.03.2001  14:05:30",
       "Montag, 5. März 2001", ";", MeasurementSystem::Centimetres},
  };
  const DateTime when{QMDateToDayNumber(2001, 3, 5), QMTimeToSeconds(14, 5, 30)};
  for (auto& c : cases) {
    // The region must be in place before restart(), which reads it.
    UserRegion region(c.region);
    restart();
    CHECK(shown(FieldType::Int16s, int16_t(-1234)) == c.whole);
    // Number and Currency values are held as hundredths: -123450 is shown as -1,234.50. Integers
    // are not scaled.
    CHECK(shown(FieldType::Number, -123450.0) == c.number);
    CHECK(shown(FieldType::Currency, -123450.0) == c.currency);
    CHECK(shown(FieldType::Date, when.day) == c.date);
    CHECK(shown(FieldType::Time, when.seconds) == c.time);
    CHECK(shown(FieldType::DateTime, when) == c.both);
    CHECK(defaults().listSeparator == c.list);
    CHECK(defaults().measurementSystem == c.measures);

    // The long date is only asked for by its type. ApplySystemDefaults has to fill in the region's
    // parts before the value is formatted.
    RDFieldFormat format;
    format.date.edit().windowsDefaultType = vrUsingWindowsLongDate;
    defaults().ApplySystemDefaults(format, FieldType::Date);
    FLValueFormat value;
    REQUIRE_FALSE(FLValue::FormatPlain(value, FieldType::Date, &when.day, *format.values()));
    CHECK(value.Text == c.longDate);
  }
}

TEST_CASE_FIXTURE(User, "a region that writes units behind its times keeps their form") {
  // Units between the parts stay, as in "14 h 05 min 30", but one behind the seconds is left out.
  for (auto [region, time] : {std::pair("bg_BG", "14:05:30"), {"fr_CA", "14 h 05 min 30"}}) {
    UserRegion another(region);
    restart();
    CHECK(shown(FieldType::Time, QMTimeToSeconds(14, 5, 30)) == time);
  }
}

TEST_CASE_FIXTURE(User, "negative amounts have the sign and the symbol where the region wants them") {
  // The index is the value of iNegCurr. The second eight are the same arrangements as the first
  // eight in another order, but with a fixed symbol: 0 and 14 both give "($1)".
  const char* forms[] = {"($1)", "-$1", "$-1", "$1-", "(1$)", "-1$", "1-$",  "1$-",  // floating
                         "-1$",  "-$1", "1$-", "$1-", "$-1",  "1-$", "($1)", "(1$)"};
  // Without decimals the -100 below, which is -1 in hundredths, is shown as a plain 1.
  store(kRegional, "iCurrDigits", "0");
  for (uint32_t form = 0; form < std::size(forms); ++form) {
    store(kRegional, "iNegCurr", std::to_string(form));
    CHECK(shown(FieldType::Currency, -100.0) == forms[form]);
    CHECK(defaultAmountFormat(true).currencySymbolType ==
          (form < 8 ? vrCSTFloatingSymbol : vrCSTFixedSymbol));
  }
}

TEST_CASE_FIXTURE(User, "the user's own regional settings count") {
  store(kRegional, "sThousand", "");
  store(kRegional, "iDigits", "4");
  store(kRegional, "iNegNumber", "3");
  store(kRegional, "sCurrency", "\"kr\"");
  store(kRegional, "iCurrency", "2");
  CHECK_FALSE(defaultAmountFormat(false).thousandsSeparators);
  // In hundredths this is -1234.56789. Four digits round it to 1234.5679, and form 3 puts the sign
  // behind.
  CHECK(shown(FieldType::Number, -123456.789) == "1234.5679-");
  // The quotation marks around the stored symbol are not shown.
  CHECK(shown(FieldType::Currency, 100.0) == "kr 1.00");
}

TEST_CASE_FIXTURE(User, "choices are saved, and come back") {
  // The values are chosen to differ from the usual defaults, so that a setting that is not saved
  // shows up below.
  RDFieldFormat chosen;
  chosen.common.SetValues({.suppressIfDuplicated = true, .useSystemDefaults = false});
  chosen.currency.SetValues({true, true, vrTrailingMinus, true, false, false, 4, vrRoundToTen,
                             vrCSTFixedSymbol, true, vrTrailingCurrencyInsideNegative, "'", "·", "Fr.", false,
                             "nil"});
  chosen.boolean.SetValues({vrOneOrZero});
  chosen.date.SetValues({vrNotUsingWindowsDefaults, vrDayMonthYear, vrNoYear, vrLongMonth, vrNumericDay, "a",
                         "b", vrLongLeadingDay, vrTrailingDayOfWeek, DayOfWeekEnclosure::None, "c", vrLongEra,
                         vrJapaneseCalendar, "d", "e"});
  chosen.time.SetValues({vr24Hour, vrAmPmBefore, vrNoHour, vrNumericMinuteNoLeadingZero, vrNumericNoSecond,
                         "p", "a", "m", "h"});
  chosen.dateTime.SetValues({DateTimeOrder::TimeOnly, " at "});
  chosen.string.SetValues({.wordWrap = false,
                           .firstLineIndent = 1,
                           .leftIndent = 2,
                           .rightIndent = 3,
                           .maxNumberOfLines = 40000,
                           .textFormat = vrHTMLText});
  // One type stands for its group: the memo's format is read back for String, and DateTime covers
  // the date, time and dateTime parts.
  for (FieldType type :
       {FieldType::Currency, FieldType::Boolean, FieldType::DateTime, FieldType::PersistentMemo})
    defaults().StoreDefault(chosen, type);
  RDDefaultFieldFormats::SaveIfCreated();
  // Releases the object that holds the choices, so everything compared from here on has been read
  // from the registry.
  restart();

  CHECK(*defaultFormatFor(FieldType::Currency).currency == *chosen.currency);
  CHECK(*defaultFormatFor(FieldType::Boolean).boolean == *chosen.boolean);
  CHECK(*defaultFormatFor(FieldType::String).string == *chosen.string);
  RDFieldFormat copy;
  defaults().CopyDefaultInto(copy, FieldType::DateTime);
  CHECK((*copy.date == *chosen.date && *copy.time == *chosen.time && *copy.dateTime == *chosen.dateTime));
  CHECK(*copy.common == *chosen.common);
  // Copying the default for DateTime touches only its own parts, so the currency stays as
  // constructed.
  CHECK(*copy.currency == RDNumericFieldFormatInstance{});

  // Enumerations and flags are stored as words, counts as numbers. The last entry is still "Yes"
  // because no choice was stored for numbers.
  const std::pair<const char*, RegistryValue> values[] = {
      {"CurrencyRoundingType", "10"},
      {"CurrencyDecimalPlaces", uint32_t(4)},
      {"CurrencyLeftCurrency", "No"},
      {"CurrencyCurrencyOutsideNegative", "Yes"},
      {"BooleanOutputType", "10"},
      {"DateTimeCalendarType", "Japanese"},
      {"DateTimeOrder", "DMY"},
      {"DateTimeDateTimeOrder", "TimeOnly"},
      {"DateTimeSeparator0", "d"},
      {"TextWordWrap", "Off"},
      {"NumericUseSystemDefaults", "Yes"},
  };
  for (auto& [name, value] : values) CHECK_MESSAGE(stored(name) == value, std::string(name));
}

TEST_CASE_FIXTURE(User, "what another program has saved stays, where this one changes nothing") {
  RDFieldFormat chosen;
  chosen.boolean.SetValues({vrYesOrNo});
  defaults().StoreDefault(chosen, FieldType::Boolean);
  // The whole currency format is stored, but only suppressIfZero differs from before.
  chosen = *defaults().GetFormatForValueType(FieldType::Currency);
  chosen.currency.edit().suppressIfZero = true;
  defaults().StoreDefault(chosen, FieldType::Currency);
  const struct {
    const char* name;
    RegistryValue theirs, left;
  } cases[] = {
      {"NumericDecimalPlaces", 5u, 5u},     {"NumericUseSystemDefaults", "No", "No"},
      {"BooleanOutputType", "TF", "YesNo"}, {"CurrencySuppressIfZero", "No", "Yes"},
      {"CurrencyDecimalPlaces", 5u, 5u},
  };
  // Stands for the other program. It must not go through store(), whose restart would throw away
  // the two choices made above before they are saved.
  for (auto& c : cases) setRegistryValue(HKEY_CURRENT_USER, kChoices, c.name, c.theirs);
  RDDefaultFieldFormats::SaveIfCreated();
  // Only changed values are written: BooleanOutputType and CurrencySuppressIfZero replace theirs,
  // while CurrencyDecimalPlaces stays 5 although a currency format was stored.
  for (auto& c : cases) CHECK_MESSAGE(stored(c.name) == c.left, std::string(c.name));
}

TEST_CASE_FIXTURE(User, "new numbers are never cut, unless the user chooses so") {
  // Currency has a part of its own in the format, while the other types asked about here share the
  // number part.
  const auto areCut = [](FieldType type) {
    const RDFieldFormatInstance& format = defaultFormatFor(type);
    return (type == FieldType::Currency ? format.currency : format.number)->allowFieldClipping;
  };
  constexpr FieldType kTypes[] = {FieldType::Number, FieldType::Int32s, FieldType::Currency};
  // What earlier programs have saved was their default.
  for (const char* name : {"NumericAllowFieldClipping", "CurrencyAllowFieldClipping"})
    store(kChoices, name, "Yes");
  // The stored "Yes" alone does not count.
  for (const FieldType type : kTypes) CHECK_FALSE(areCut(type));

  // Int32s is left out on purpose: it must follow the choice made for Number in the check below.
  for (const FieldType type : {FieldType::Number, FieldType::Currency}) {
    RDFieldFormat chosen = *defaults().GetFormatForValueType(type);
    (type == FieldType::Currency ? chosen.currency : chosen.number).edit().allowFieldClipping = true;
    defaults().StoreDefault(chosen, type);
  }
  RDDefaultFieldFormats::SaveIfCreated();
  restart();
  // After saving and a restart the choice holds, so saving must leave something that tells it from
  // the older "Yes".
  for (const FieldType type : kTypes) CHECK(areCut(type));
}

TEST_CASE_FIXTURE(User, "a reader's region separates the digits, and changes neither currency nor decimals") {
  const struct {
    const char *region, *reader;
    FieldType type;
    uint16_t decimals;
    std::string shown;
  } cases[] = {
      {"en_US", "de_DE", FieldType::Currency, 2, "($1.159,96)"},
      {"de_DE", "en_US", FieldType::Currency, 2, "-1,159.96 €"},
      {"en_US", "ja_JP", FieldType::Currency, 2, "($1,159.96)"},  // a yen has no decimals
      {"en_US", "de_DE", FieldType::Number, 2, "-1.159,96"},
      {"en_US", "de_DE", FieldType::Number, 0, "-1.160"},
  };
  for (auto& c : cases) {
    RDFieldFormat format;
    {
      const UserRegion region(c.region);
      restart();
      // The format is taken while the first region is in force. That region must be gone before
      // the reader's begins, so that nothing but the copied format carries it over.
      defaults().CopyDefaultInto(format, c.type);
      for (auto part : {&RDFieldFormat::number, &RDFieldFormat::currency}) {
        (format.*part).edit().SetDecimalPlaces(c.decimals);
        (format.*part).edit().SetRoundingFromDecimals(c.decimals);
      }
    }
    const UserRegion reader(c.reader);
    restart();
    // Takes the separators from the reader and leaves the rest. "($1.159,96)" has the American
    // symbol and brackets with German separators.
    followSystem(format, c.type);
    FLValueFormat value;
    const double scaled = -115996;
    REQUIRE_FALSE(FLValue::FormatPlain(value, c.type, &scaled, *format.values()));
    CHECK(value.GetKeyText() == c.shown);
  }
}

TEST_CASE_FIXTURE(User, "a report's own currency stands in texts and in the labels of its cross-tabs too") {
  UserRegion region("en_US");
  restart();
  TestReport report;
  RDSection& header = *report.definition().GetSection(AreaKind::Report, 0, 0, true);
  showInDetails(report, {&report.field("Orders.Amount"),
                         &report.addFormula("Text", "ToText ({Orders.Amount}) & '/' & {Orders.Amount}")});
  addCrossTab(header, {.rows = {"Orders.Amount"}, .summaries = {{"Orders.Id", vrSTCount}}});

  // The report was made with dollars and is read again under a region with euros. Only the
  // separators may change, in the field, in both ways a formula makes text, and in the labels of
  // the cross-tab.
  const UserRegion reader("de_DE");
  restart();
  CHECK(PageWords().ofReport(report.reread()->document()) ==
        "1 1 1 3 Total $120,50 $80,00 ($15,25 ) Total $120,50 $120,50/$120,50 $80,00 $80,00/$80,00 ($15,25 ) "
        "($15,25)/($15,25)");
}

TEST_CASE_FIXTURE(User, "what was copied in another region is pasted as a report from there is opened") {
  UserRegion region("en_US");
  restart();
  TestReport report;
  showInDetails(report, {&report.field("Orders.Amount"), &report.field("Orders.Time")});
  // The copies are made in the first region and kept until after the change, one source for each
  // object.
  std::vector<std::shared_ptr<COleDataSource>> copies;
  for (const auto& object : report.details().GetObjects())
    must(object->CopyToClipboard(*copies.emplace_back(std::make_shared<COleDataSource>()), {}));

  const UserRegion reader("de_DE");
  restart();
  // This report is made under the German region, so the dollars on its page can only come from
  // what was copied.
  TestReport other;
  // Braces evaluate their parts from left to right, so the right edge already uses the raised
  // left: the first object spans 3000 to 6000.
  for (int32_t left = 0; const auto& copy : copies)
    must(other.document().SubmitCommand(std::make_unique<InsertObjectsCommand>(
        other.document(), copy, other.details(), Rect{left += 3000, 0, left + 3000, 240})));
  CHECK(PageWords().ofReport(other.document()) == "$120,50 09:30:00 $80,00 14:05:30 ($15,25 ) 23:59:59");
}

TEST_CASE_FIXTURE(User, "formulas read amounts in the report's own currency, and in that of the reader") {
  UserRegion region("sv_SE");
  restart();
  TestReport report;
  showInDetails(report,
                {&report.field("Orders.Amount"),
                 &report.addFormula("Read", "ToNumber (ToText ({Orders.Amount})) + ToNumber ('1 €')")});
  const UserRegion reader("de_DE");
  restart();
  CHECK(PageWords().ofReport(report.reread()->document()) ==
        "kr 120,50 121,50 kr 80,00 81,00 kr -15,25 -14,25");
}

TEST_CASE_FIXTURE(User, "formulas show long texts of the region and of the user to their end") {
  TestReport report;
  showInDetails(report, {&report.addFormula("Day", "ToText ({Orders.Date}, 'dddd')"),
                         &report.addFormula("Time", "ToText ({Orders.Time}, 'hh:tt')")});
  {
    const UserRegion reader("kl_GL");
    // The user's own texts are stored after the region is set, and store() restarts, so no
    // separate restart is needed.
    store(kRegional, "s1159", "in-the-morning");
    store(kRegional, "s2359", "in-the-afternoon");
    // Each record gives the full name of its day, then hour and half of the day: 14:05 becomes
    // "02:in-the-afternoon".
    CHECK(PageWords().ofReport(report.reread()->document()) ==
          "ataasinngorneq 09:in-the-morning marlunngorneq 02:in-the-afternoon pingasunngorneq "
          "11:in-the-afternoon");
  }

  const UserRegion region("en_US");
  restart();
  RDFieldFormat chosen = *defaults().GetFormatForValueType(FieldType::Currency);
  // Otherwise the region's symbol would replace the one chosen below.
  chosen.common.edit().useSystemDefaults = false;
  chosen.currency.edit().currencySymbol = "Swiss-francs-without-any-taxes-";
  chosen.currency.edit().zeroValueString = "nothing-that-anybody-would-have-to-pay";
  defaults().StoreDefault(chosen, FieldType::Currency);
  TestReport amounts;
  // Taking 80 off gives a positive amount, zero and a negative one: 40.50 is shown as 41, 0 as the
  // text for zero, and -95.25 as 95 in brackets.
  showInDetails(amounts, {&amounts.addFormula("Text", "ToText ({Orders.Amount} - 80, 0, '', '')")});
  // Widened from 3000 to give the long texts room.
  amounts.details().GetObjects()[0]->SetRect({0, 0, 9000, 240});
  CHECK(PageWords().ofReport(amounts.document()) ==
        "Swiss-francs-without-any-taxes-41 "
        "Swiss-francs-without-any-taxes-nothing-that-anybody-would-have-to-pay "
        "(Swiss-francs-without-any-taxes-95)");
}

TEST_CASE_FIXTURE(User, "names of months leave the day out, but those that are stored keep it") {
  TestReport report;
  RDGroupAreaPair& months = report.addGroup(report.field("Orders.Date"), int32_t(DatePeriod::Month));
  RDSection& header = *months.GetHeaderArea().GetFirstSection();
  // The first name gets no format and so takes that of a new object. The second is given a full
  // date format, like one that a report has stored.
  for (const bool isOld : {false, true}) {
    auto name = std::make_unique<RDFieldObject>(&header, months.GetGroupOptions().GetGroupNameField(),
                                                report.definition().GetFontManager()->GetFont({.size = 200}));
    if (isOld) must(name->SetFieldFormat(*defaults().GetFormatForValueType(FieldType::Date)));
    header.AddObject(std::move(name));
  }
  // The report read again must outlive the section and objects that the checks below refer to.
  const auto reread = report.reread();
  const RDSection& stored = *reread->definition().GetGroupAreaPair(0)->GetHeaderArea().GetFirstSection();
  REQUIRE(stored.GetObjects().GetSize() == 2);
  CHECK(stored.GetObjects()[0]->GetFieldFormat()->date->dayType == vrNoDay);
  CHECK(stored.GetObjects()[1]->GetFieldFormat()->date->dayType != vrNoDay);
}

TEST_CASE_FIXTURE(User, "who no longer follows the region keeps what it gave") {
  // Saves the values of the starting region first, so that the registry holds separators which are
  // not those of de_DE.
  defaults().Save();
  const UserRegion region("de_DE");
  restart();
  RDFieldFormat chosen = *defaults().GetFormatForValueType(FieldType::Number);
  // Only this flag changes. Still, the German separators have to be saved with it, or the older
  // ones would count once the region is no longer followed.
  chosen.common.edit().useSystemDefaults = false;
  defaults().StoreDefault(chosen, FieldType::Number);
  RDDefaultFieldFormats::SaveIfCreated();
  restart();
  CHECK(shown(FieldType::Number, -123450.0) == "-1.234,50");
}

TEST_CASE_FIXTURE(User, "stored values that make no sense are passed over, and older names are read") {
  // Without this the region would decide, and the stored values below would not count.
  store(kChoices, "NumericUseSystemDefaults", "No");
  store(kChoices, "NumericDecimalPlaces", uint32_t(-1));
  store(kChoices, "NumericNegativeType", "Sideways");
  store(kChoices, "NumericThousandSeparator", "Perhaps");
  store(kChoices, "NumericDecimalSymbol", "·");
  // The decimals, sign and separator that make no sense fall back to the region's, while the
  // decimal symbol is valid and is used.
  CHECK(shown(FieldType::Number, -123450.0) == "-1,234·50");
  CHECK(shown(FieldType::Int16u, uint16_t(1234)) == "1,234");

  store(kChoices, "DateUseSystemDefaults", "No");
  store(kChoices, "DateLeadingDayType", "Long");
  // The last store() has released the object, so nothing is written.
  RDDefaultFieldFormats::SaveIfCreated();  // there is none yet
  CHECK(stored("DateDayOfWeekType") == std::nullopt);
  defaults().Save();
  // The value was read under DateLeadingDayType and is saved under DateDayOfWeekType.
  CHECK(stored("DateDayOfWeekType") == RegistryValue("Long"));
  CHECK(stored("TimeLeadingDayType") == std::nullopt);
}

TEST_CASE_FIXTURE(
    User, "a number that follows the system keeps a rounding of its own, and has a symbol if it had one") {
  // Rounding to a ten-thousandth is just what four decimals give, so it goes along to two.
  // Rounding to a thousand does not follow from zero decimals, so it is kept. The pound sign
  // becomes the system's "$", while numbers without a symbol get none.
  const struct {
    FieldType type;
    RDNumericFieldFormatInstance own;
    uint16_t decimals;
    VRRoundingType rounding;
    std::string symbol;
  } cases[] = {
      {FieldType::Number,
       {.decimalPlaces = 4, .roundingType = vrRoundToTenThousandth},
       2,
       vrRoundToHundredth,
       ""},
      {FieldType::Number, {.decimalPlaces = 0, .roundingType = vrRoundToThousand}, 2, vrRoundToThousand, ""},
      {FieldType::Int16u,
       {.currencySymbolType = vrCSTFixedSymbol, .currencySymbol = "£"},
       0,
       vrRoundToUnit,
       "$"},
  };
  for (auto& c : cases) {
    RDFieldFormat format;
    format.common.edit().useSystemDefaults = false;
    format.number.SetValues(c.own);
    format.number.edit().allowFieldClipping = false;
    // Also turns useSystemDefaults back on, but must leave allowFieldClipping alone.
    defaults().ApplySystemDefaults(format, c.type);
    CHECK(format.number->decimalPlaces == c.decimals);
    CHECK(format.number->roundingType == c.rounding);
    CHECK(format.number->currencySymbol == c.symbol);
    CHECK((format.common->useSystemDefaults && !format.number->allowFieldClipping));
  }
  // A type without a format gives null, so callers that may meet one have to check.
  CHECK(defaults().GetFormatForValueType(FieldType::Blob) == nullptr);
}

TEST_CASE_FIXTURE(User, "threads that ask at once get the same object") {
  // The fixture has just released the object, so the threads compete to make it.
  std::array<const RDDefaultFieldFormats*, 4> found = {};
  {
    // Leaving the block joins the threads, so all four pointers are written before they are
    // compared.
    std::vector<std::jthread> threads;
    for (auto& one : found) threads.emplace_back([&one] { one = &defaults(); });
  }
  CHECK(std::ranges::count(found, &defaults()) == 4);
}
