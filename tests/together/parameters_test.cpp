// A parameter that gets another type, takes several values or a range, or is deleted and made anew, selects
// what SQL selects: by the values that a program gives, and by those that a user enters or accepts.
#include "dialogs/parameters.h"

#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/viewer/page_source.h"
#include "orders/report_parts.h"
#include "output/content/view_names_api.h"
#include "output/print/viewed.h"
#include "platform/window/script.h"
#include "random_parts.h"
#include "random_report.h"
#include "report/commands/fields/parameter_commands.h"
#include "report/document/report_document.h"
#include "support/folder.h"
#include "support/handles.h"
#include "support/hosted_report.h"
#include "support/seeds.h"

using namespace vr;
using client::ParameterFieldDefinition;
using client::Report;
using client::Value;

namespace {
namespace asked_anew {

enum Way { One, Several, Range };
struct Entry {
  Value value;
  const char *text, *time = nullptr;  // as a user enters it
};
struct Question {
  FieldType type;
  VRFieldValueType clientType;
  Way way;
  std::vector<Entry> entries;
  const char *selection, *sql;
};

Entry on(DATE day, const char* text, const char* time = nullptr) {
  return {Value(Variant::date(day)), text, time};
}

constexpr DATE kMarch1 = 45352, kJuly11 = 45484;  // of 2024

const std::vector<Question> kQuestions = {
    {FieldType::Number, vrNumberField, One, {{4, "4"}}, "{sales.pieces} > {?P}", "pieces > 4"},
    {FieldType::Number, vrNumberField, One, {{0, "0"}}, "{?P} = 0 or {sales.pieces} = {?P}", "1 = 1"},
    {FieldType::Number,
     vrNumberField,
     Several,
     {{4, "4"}, {5, "5"}},
     "{sales.pieces} = {?P}",
     "pieces IN (4, 5)"},
    {FieldType::Number,
     vrNumberField,
     Range,
     {{4, "4"}, {7, "7"}},
     "{sales.pieces} = {?P}",
     "pieces BETWEEN 4 AND 7"},
    {FieldType::Currency, vrCurrencyField, One, {{33.5, "33.5"}}, "{sales.price} > {?P}", "price > 33.5"},
    {FieldType::String,
     vrStringField,
     One,
     {{"Norway", "Norway"}},
     "{?P} = \"*\" or {sales.country} = {?P}",
     "country = 'Norway'"},
    {FieldType::String, vrStringField, One, {{"*", "*"}}, "{?P} = \"*\" or {sales.country} = {?P}", "1 = 1"},
    {FieldType::String,
     vrStringField,
     One,
     {{"N*", "N*"}},
     "{sales.country} like {?P}",
     "country = 'Norway'"},
    {FieldType::String,
     vrStringField,
     Several,
     {{"Norway", "Norway"}, {"Chile", "Chile"}},
     "{sales.country} = {?P}",
     "country IN ('Norway', 'Chile')"},
    {FieldType::Date,
     vrDateField,
     One,
     {on(kMarch1 + 10, "2024-03-11")},
     "{sales.day} = {?P}",
     "day = '2024-03-11'"},
    {FieldType::Date,
     vrDateField,
     Range,
     {on(kMarch1, "2024-03-01"), on(kMarch1 + 61, "2024-05-01")},
     "{sales.day} in {?P}",
     "day BETWEEN '2024-03-01' AND '2024-05-01'"},
    {FieldType::Date,
     vrDateField,
     Range,
     {on(kJuly11, "2024-07-11"), on(kJuly11, "2024-07-11")},
     "{sales.sent} in {?P}",
     "sent >= '2024-07-11' AND sent < '2024-07-12'"},
    {FieldType::DateTime,
     vrDateTimeField,
     One,
     {on(kJuly11 + 0.5, "2024-07-11", "12:00:00")},
     "{sales.sent} > {?P}",
     "sent > '2024-07-11 12:00:00'"},
    {FieldType::DateTime,
     vrDateTimeField,
     Range,
     {on(kJuly11 + 0.5, "2024-07-11", "12:00:00"), on(kJuly11 + 1, "2024-07-12", "00:00:00")},
     "{sales.sent} = {?P}",
     "sent >= '2024-07-11 12:00:00' AND sent <= '2024-07-12 00:00:00'"},
    {FieldType::Boolean, vrBooleanField, One, {{true, "True"}}, "{?P} or {sales.pieces} > 4", "1 = 1"},
    {FieldType::Boolean,
     vrBooleanField,
     One,
     {{false, "False"}},
     "{?P} or {sales.pieces} > 4",
     "pieces > 4"}};

void give(const ParameterFieldDefinition& parameter, const Question& question) {
  const std::vector<Entry>& entries = question.entries;
  parameter.ClearCurrentValueAndRange();
  if (question.way == Range)
    return parameter.AddCurrentRange(entries[0].value, entries[1].value,
                                     VRRangeInfo(vrRangeIncludeLowerBound | vrRangeIncludeUpperBound));
  for (const Entry& entry : entries) parameter.AddCurrentValue(entry.value);
}

// What the user does when the report asks.
void answer(const Question& question, bool isProposed) {
  using enum enterValuesDialog::Id;
  constexpr uint16_t kFields[][3] = {{kStart, kStartDate, kStartTime},
                                     {kEnd, kEndDate, kEndTime},
                                     {kDiscrete, kDiscreteDate, kDiscreteTime}};
  const bool isDay = question.type == FieldType::Date || question.type == FieldType::DateTime;
  DialogScript script(enterValuesDialog::kTemplate);
  for (size_t i = 0; !isProposed && i < question.entries.size(); ++i) {
    const auto& [text, date, time] = kFields[question.way == Range ? i : 2];
    script.setText(isDay ? date : text, question.entries[i].text);
    if (question.entries[i].time) script.setText(time, question.entries[i].time);
    if (question.way == Several) script.press(kAddDiscrete);
  }
  script.press(IDOK).queue();
}

// All fit on one page.
std::string idsOn(const Report& report) {
  client::PageSource source(report.get(), {});
  std::istringstream words(wordsOn(source.GetPage({}, 1).sections));
  std::string ids;
  for (std::string word; words >> word;)
    if (isdigit(word[0])) ids += word + " ";
  return ids;
}

void ask(const client::Application& application, const SampleDatabase& shop, uint32_t seed) {
  Chance chance(seed);
  const TestFolder folder{"/dev/shm"};
  Report report = newReport(application, "Asked");
  addTable(report, shop, "sales");
  report.setDisplayProgressDialog(false);
  band(report, "D", kLine).AddFieldObject("{sales.id}", 0, 0);
  report.RecordSortFields().Add(report.Database().Tables()[1].Fields().GetItemByName("id"), vrAscendingOrder);
  report.ParameterFields().Add("P", vrNumberField);
  std::string steps;
  for (int step = 0; step < 6; ++step) {
    const Question& question = kQuestions[chance.below(kQuestions.size())];
    const bool isEdited = chance.oneIn(2), isProposed = question.way == One && chance.oneIn(3),
               isAsked = isProposed || chance.oneIn(2);
    steps += std::string(question.selection) + (isEdited ? ", edited" : ", anew") +
             (isProposed ? ", proposed; "
              : isAsked  ? ", entered; "
                         : ", given; ");
    CAPTURE(steps);
    RDReportDocument& document = documentOf(report.get());
    if (isEdited) {
      const ParameterSettings settings{.multipleValues = question.way == Several,
                                       .discreteValues = question.way != Range,
                                       .rangeValues = question.way == Range};
      must(document.SubmitCommand(
          std::make_unique<EditParameterCommand>(document, "P", question.type, settings)));
    } else {
      report.setRecordSelectionFormula("");
      report.ParameterFields().Delete("P");
      const ParameterFieldDefinition made = report.ParameterFields().Add("P", question.clientType);
      made.setEnableMultipleValues(question.way == Several);
      made.setDiscreteOrRangeKind(question.way == Range ? vrRangeValue : vrDiscreteValue);
    }
    const ParameterFieldDefinition parameter = report.ParameterFields().GetItemByName("P");
    if (isProposed) parameter.SetDefaultValue(question.entries[0].value);
    if (isAsked) {
      report.DiscardSavedData();  // Else it goes on with the values that it has.
      answer(question, isProposed);
    } else {
      give(parameter, question);
    }
    report.setRecordSelectionFormula(question.selection);

    std::string expected;
    for (const TextRow& row :
         shop.query(std::string("SELECT id FROM sales WHERE ") + question.sql + " ORDER BY id"))
      expected += row[0] + " ";
    CHECK(idsOn(report) == expected);
    CHECK(DialogScript::failures() == "");
    if (!chance.oneIn(3)) continue;
    document.SetSaveDataWithReport(true);
    const std::string path = folder / ("asked" + std::to_string(step) + ".rpt");
    report.Save(path);
    report = {};  // It holds the file.
    report = application.OpenReport(path);
    report.setDisplayProgressDialog(false);
    steps += "opened; ";
    CHECK(idsOn(report) == expected);
  }
}

}  // namespace asked_anew
}  // namespace

TEST_CASE("A parameter that is asked for in another way selects by its new values") {
  const ShopOnBothServers shop;
  forEachSeed(seedsUpTo(3), [&](uint32_t seed) {
    CHECK(failureOf([&] { asked_anew::ask(shop.application, shop.forSeed(seed), seed); }) == "");
  });
}
