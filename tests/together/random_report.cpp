/*
 * Fills a sample shop with SQL, designs a random report upon it, and writes the queries that tell
 * what the report must show. RandomReport::design makes the report and its tables, and a Designer
 * then adds groups, sorting, totals and options. Whatever it does to the records or their order it
 * also notes in the RandomReport, in SQL. From these notes orderInSql, recordsInSql,
 * runningTotalsInSql and totalsInSql form their queries. So a change in the Designer that moves,
 * drops or regroups records needs its counterpart in the notes, or the report and the queries no
 * longer agree.
 */
#include "random_report.h"

#include "client/Area.h"
#include "client/Areas.h"
#include "client/FieldDefinition.h"
#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/RunningTotalFieldDefinition.h"
#include "client/RunningTotalFieldDefinitions.h"
#include "client/Section.h"
#include "client/SummaryFieldDefinition.h"
#include "orders/report_parts.h"
#include "platform/draw/bitmap.h"
#include "random_changes.h"
#include "random_looks.h"
#include "random_parts.h"
#include "random_selection.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "support/handles.h"
#include "support/hex.h"
#include "support/hosted_report.h"

namespace vr {
namespace random_report {

using namespace client;

constexpr int kSales = 40;
// SQL literals with their quotes. 'Peru' and 'peru' differ by case alone, two quotes within a text
// stand for one, and NULL is written without any.
constexpr const char* kCountries[] = {"'Peru'",    "'peru'",   "'Åland'", "'Norway'",
                                      "'O''Hara'", "'Brazil'", "NULL"};
constexpr const char* kNames[] = {"'Anna'", "'Zoë'", "'Bo'", "'Ångström'", "'zoe'", "'Li'"};

// Texts, numbers and times that a server may take for others than a report does.
constexpr const char* kOddWords[] = {"'a'",  "'a '", "'A'",  "'ä'", "''",    "NULL", "'ß'",
                                     "'ss'", "'SS'", "'İ'",  "'i'", "'I'",   "'ı'",  "' lead'",
                                     "'Σ'",  "'ς'",  "'10'", "'9'", "'x''y'"};
// PostgreSQL pads char(6) with blanks, so 'ab' and 'ab   ' are equal there; SQLite keeps each as
// it is written.
constexpr const char* kOddCodes[] = {"'ab'", "'ab   '", "'AB'", "'abcdef'", "''", "NULL"};
// 0.30000000000000004 is what 0.1 + 0.2 gives in doubles, right beside 0.3, and 2.675 is stored as
// a little less.
constexpr const char* kOddSizes[] = {"0.1",  "0.2",  "0.30000000000000004", "0.3", "-0.004", "1e9",
                                     "NULL", "2.675"};
// 2147483648 is one more than a signed 32-bit number can hold.
constexpr const char* kOddCounts[] = {"0", "-7", "2147483648", "99999999999", "NULL", "12"};
constexpr const char* kOddCosts[] = {"0.1250", "0.1249", "-3.3333", "1000000.0050", "NULL", "0"};
constexpr const char* kOddTimes[] = {"'00:00:00'", "'23:59:59'", "'12:00:00'", "'11:59:59'", "NULL"};
// Fractions of a second, the last second of a day and the midnight after it. 1899-12-30 is day 0
// of OLE dates.
constexpr const char* kOddMoments[] = {"'2024-07-10 10:00:00'",   "'2024-07-10 10:00:00.25'",
                                       "'2024-07-10 23:59:59.9'", "'2024-07-11 00:00:00'",
                                       "'1899-12-30 10:01:00'",   "NULL"};

// The queries read sales alone, so the year comes from a subquery. It needs one row at most for
// each name in people.
constexpr const char* kBorn = "(SELECT born FROM people WHERE people.name = sales.name)";

// Fields that make groups, and how SQL compares them.
struct GroupField {
  // name is the field in the report, and sql has to be equal for the same records and sort them
  // the same way. period follows the field within a total: the monthly day makes Sum
  // ({sales.pieces}, {sales.day}, "monthly").
  const char *name, *sql;
  VRGroupCondition condition = vrGCAnyValue;
  const char* period = "";  // as totals name it
};
// The dates are cut with strftime, so these queries are for SQLite. A week is known by its Sunday:
// 2024-01-10 is a Wednesday, %w gives 3, and three days back is 2024-01-07. A quarter is a whole
// division: April gives (4 + 2) / 3 = 2, and so does June with 8 / 3. Quarters, months of
// half-months and the like may leave out the year because randomShop puts all days into 2024.
constexpr GroupField kGroupFields[] = {
    {"{sales.country}", "country COLLATE report"},
    {"{sales.name}", "name COLLATE report"},
    {"{sales.pieces}", "pieces"},
    {"{sales.price}", "price"},
    {"{sales.id}", "id"},
    {"{sales.day}", "day", vrGCDaily},
    {"{sales.day}", "date(day, '-' || strftime('%w', day) || ' days')", vrGCWeekly, ", \"weekly\""},
    {"{sales.day}", "strftime('%Y-%m', day)", vrGCMonthly, ", \"monthly\""},
    {"{sales.day}", "(strftime('%m', day) + 2) / 3", vrGCQuarterly, ", \"quarterly\""},
    {"{sales.day}", "strftime('%m', day) || (strftime('%d', day) > '15')", vrGCSemimonthly,
     ", \"semimonthly\""},
    {"{sales.day}", "strftime('%Y', day)", vrGCAnnually, ", \"annually\""},
    {"{sales.sent}", "date(sent)", vrGCDaily, ", \"daily\""},
    {"{sales.sent}", "strftime('%Y-%m-%d %H', sent)", vrGCByHour, ", \"by hour\""},
    {"{sales.sent}", "date(sent) || (strftime('%H', sent) > '11')", vrGCByAMPM, ", \"by AMPM\""},
    {"{sales.paid}", "paid"},
    {"{sales.stock}", "stock"},
    {"{sales.due}", "strftime('%Y-%m', due)", vrGCMonthly, ", \"monthly\""},
    {"{people.born}", kBorn},
    {"{@Even}", "pieces % 2 = 0"},
    {"{@Letters}", "length(name)"}};

struct SortField {
  const char *name, *sql;
};
constexpr SortField kSortFields[] = {{"{sales.price}", "price"},     {"{sales.name}", "name COLLATE report"},
                                     {"{sales.day}", "day"},         {"{people.born}", kBorn},
                                     {"{sales.sent}", "sent"},       {"{sales.paid}", "paid"},
                                     {"{@Letters}", "length(name)"}, {"{@Even}", "pieces % 2 = 0"}};

// Formulas by which the section of the details is suppressed, and the records that SQL leaves.
struct Hiding {
  // The two are opposites: formula is true for the records that are suppressed, left for those
  // that remain. Both use columns that are never null in sales, where neither might be true.
  const char *formula, *left;
};
// The third pair agrees as long as twice {?Least} is at least 5 and less than 6, since pieces are
// whole numbers.
constexpr Hiding kHidings[] = {{"{sales.pieces} mod 4 = 1", "pieces % 4 <> 1"},
                               {"{sales.name} = \"Bo\"", "name COLLATE report <> 'Bo'"},
                               {"{sales.pieces} > {?Least} * 2", "pieces <= 5"},
                               {"WhilePrintingRecords; {@Letters} = 2", "length(name) <> 2"}};

// Named groups of a column, "#", in an order of their own, and what becomes of the other numbers.
struct NamedGroups {
  // order and condition are SQL with "#" for the column. condition is added to that of the
  // records, so it is either empty or begins with " AND ".
  OthersMode others;
  const char *order, *condition;
};
// Many comes before Few in each of them. Where the others keep groups of their own, 9 gives -2, 2
// gives -1 and 5 stays 5, so the named groups come first; a null gives 0 and follows right after
// them. Where the others are discarded, a null goes too, because neither comparison is true for
// it.
constexpr NamedGroups kNamedGroups[] = {
    {OthersMode::Together, "CASE WHEN # > 8 THEN 1 WHEN # < 3 THEN 2 ELSE 3 END", ""},
    {OthersMode::OwnGroups, "CASE WHEN # > 8 THEN -2 WHEN # < 3 THEN -1 ELSE ifnull(#, 0) END", ""},
    {OthersMode::Discarded, "CASE WHEN # > 8 THEN 1 ELSE 2 END", " AND (# > 8 OR # < 3)"}};

// Each round looks from the beginning again, so the column must not contain "#" itself, or this
// would not end.
std::string ofColumn(std::string text, const std::string& column) {
  for (size_t at; (at = text.find('#')) != text.npos;) text.replace(at, 1, column);
  return text;
}

// Changes the report and writes into made_ what the queries have to know. It is used for a single
// design(), and the RandomReport, its report and the shop have to outlive it.
class Designer {
 public:
  Designer(RandomReport& made, const SampleDatabase& shop, uint32_t seed)
      : made_(made), report_(made.report), shop_(shop), chance_(seed) {}

  // The order of the steps counts. The two formulas come first, as groups, sorting, hidings and
  // links of subreports name them. The condition is set before group(), which may add to it.
  // sort() leaves out what is grouped already, and the totals need the conditions that group() has
  // collected. restOnGroups comes last and adds to the groups' areas.
  void design() {
    if (Chance own = chance_.apart(); own.oneIn(4)) report_.setCaseInsensitiveSQLData(false);
    formula("Letters", "Length ({sales.name})");
    formula("Even", "{sales.pieces} mod 2 = 0");
    // A server forms groups only where it can do all else too.
    made_.condition = selectRandomly(report_, chance_, onlyGroups_ && !chance_.oneIn(3) ? 0 : 3);
    group();
    sort();
    showDetails();
    showHeadings();
    // Level 0 is the whole report, with its totals in the report footer.
    for (size_t level = 0; level <= made_.groups.size(); ++level) showTotals(level);
    if (!onlyGroups_ && chance_.oneIn(2)) runTotal();
    if (!onlyGroups_ && chance_.oneIn(4)) runOtherTotal();
    // Then no country is null, and what is not known to be paid is not.
    const bool asksForNull = made_.condition.find(" IS ") != made_.condition.npos;
    // In SQL a null paid is apart from false. With nulls turned into defaults the report would
    // take both for false, so the order would differ.
    const bool ordersPaid =
        std::ranges::count(names_, "{sales.paid}") || made_.sort.find("paid") != made_.sort.npos;
    // Other nulls keep their place: a price is 0.10 or more, so one that becomes 0 still comes
    // before the rest, as NULL does in SQLite.
    if (!asksForNull && !ordersPaid && !namesNull_ && chance_.oneIn(4))
      report_.setConvertNullFieldToDefault(true);
    if (onlyGroups_ || chance_.oneIn(5)) made_.hidesDetails = true;
    report_.Areas()["D"].setHideForDrillDown(made_.hidesDetails);
    // Uses |= because a chart upon a text and a section under another, see setOptions, are both
    // reasons for overlaps.
    if (!onlyGroups_ || chance_.oneIn(4)) made_.overlaps |= addRandomParts(report_, shop_, names_, chance_);
    if (chance_.oneIn(onlyGroups_ ? 8 : 2)) addRandomLooks(definition(), chance_);
    if (!names_.empty() && chance_.oneIn(3)) chooseGroups();
    if (chance_.oneIn(3)) countPages();
    if (chance_.oneIn(6)) report_.setPaperOrientation(vrLandscape);
    setOptions();
    if (!report_.ConvertNullFieldToDefault())  // Grouping on the server would end that.
      report_.setPerformGroupingOnServer(chance_.oneIn(2));
    if (!names_.empty()) restOnGroups();
  }

 private:
  void group() {
    // A copy, from which each field drawn is taken out, so none comes twice. The day can still
    // come again with another period.
    std::vector<GroupField> fields(std::begin(kGroupFields), std::end(kGroupFields));
    if (onlyGroups_)  // such as servers form
      std::erase_if(fields, [](const GroupField& field) {
        return field.name[1] == '@' || field.name == std::string_view("{sales.paid}");
      });
    // A report of groups alone gets one to three of them, another one none to three.
    for (uint32_t left = onlyGroups_ ? 1 + chance_.below(3) : chance_.below(4); left; --left) {
      const uint32_t which = chance_.below(fields.size());
      const bool descending = chance_.oneIn(3);
      // Copied before the erase, which moves the fields behind it up.
      const GroupField field = fields[which];
      fields.erase(fields.begin() + which);
      report_.AddGroup(int16_t(made_.groups.size()), fieldNamed(field.name), field.condition,
                       descending ? vrDescendingOrder : vrAscendingOrder);
      names_.push_back(field.name);
      conditions_.push_back(field.name + std::string(field.period));
      // Whichever branch is taken, one entry is added to made_.groups, by nameGroups or here. So
      // names_, conditions_ and made_.groups stay equally long, and level n is at n - 1 in each.
      if (onlyGroups_)
        made_.groups.push_back(field.sql + std::string(descending ? " DESC" : ""));
      else if (names_.back() == "{sales.pieces}" && chance_.oneIn(2))
        nameGroups("pieces", chance_.any(kNamedGroups));
      else if (Chance own = chance_.apart(); names_.back() == "{sales.stock}" && own.oneIn(2))
        nameGroups("stock", own.any(kNamedGroups));
      else
        made_.groups.push_back(field.sql + std::string(descending ? " DESC" : ""));
      if (!onlyGroups_ && names_.back() == "{sales.id}" && chance_.oneIn(2)) arrangeTree();
    }
  }
  // Each sale below the one from which it followed.
  void arrangeTree() {
    // The group just added is the innermost, so its number is the size of names_. In randomShop a
    // cause is less than the sale's own id, or null, so the tree has no circles; 0 is nobody's id.
    // ORDER BY cannot tell the order of such a tree, hence choosesGroups.
    const Area header = report_.Areas()["GH" + std::to_string(names_.size())];
    header.SetInstanceIDField("{sales.id}");
    header.SetParentIDField("{sales.cause}");
    header.setEnableHierarchicalGroupSorting(true);
    header.setGroupIndent(200);
    made_.choosesGroups = true;
  }
  // Must run before the new group is noted: made_.groups.size() is then the position of that
  // group, counted from 0. The specified order takes the place of the direction that AddGroup was
  // given. For stock with the others discarded, the condition grows by " AND (stock > 8 OR stock <
  // 3)".
  void nameGroups(const std::string& column, const NamedGroups& named) {
    const RDValueRangeList groups{
        {{"Many", ofColumn("{sales.#} > 8", column)}, {"Few", ofColumn("{sales.#} < 3", column)}},
        named.others};
    RDGroupAreaPair& group = *definition().GetGroupAreaPair(uint16_t(made_.groups.size()));
    RDGroupOptions options(group.GetGroupOptions());
    options.SetSortDirection(vrSpecifiedOrder);
    options.SetSpecifiedGroups(&groups);
    group.SetGroupCondition(options);
    made_.groups.push_back(ofColumn(named.order, column));
    made_.condition += ofColumn(named.condition, column);
    // A null stock belongs to the others, but turned into 0 it would fall under Few. So design()
    // leaves nulls alone after this.
    namesNull_ |= column == "stock";
  }
  // Every record has a place, by its id.
  void sort() {
    std::vector<SortField> fields(std::begin(kSortFields), std::end(kSortFields));
    // Within a group its own field has nothing left to sort, so fields already grouped are taken
    // out.
    std::erase_if(fields, [&](const SortField& field) { return std::ranges::count(names_, field.name) > 0; });
    for (uint32_t left = chance_.below(3); left; --left) {
      const uint32_t which = chance_.below(fields.size());
      const bool descending = chance_.oneIn(2);
      report_.RecordSortFields().Add(fieldNamed(fields[which].name),
                                     descending ? vrDescendingOrder : vrAscendingOrder);
      // Each entry ends with a comma and a blank, so that orderInSql can put "id" right after it,
      // also when there is none.
      made_.sort += fields[which].sql + std::string(descending ? " DESC, " : ", ");
      fields.erase(fields.begin() + which);
    }
    // The id comes last and differs for each sale, so two records never tie and their order is
    // fixed.
    report_.RecordSortFields().Add(column("id"), vrAscendingOrder);
  }

  void showDetails() {
    const Section details = band(report_, "D", kLine);
    // Shows "#12" for the sale 12, the same text that recordsInSql selects.
    show(details, formula("Id", "\"#\" + ToText ({sales.id}, 0, \"\")"), 0, 900);
    constexpr struct {
      const char* name;
      int32_t width = 1450;
    } kColumns[] = {{"{sales.name}"}, {"{sales.country}"}, {"{sales.price}"},      {"{sales.pieces}"},
                    {"{sales.day}"},  {"{people.born}"},   {"{sales.sent}", 2500}, {"{sales.paid}"}};
    // Columns stand side by side with 100 between them. One that is not drawn, or would reach
    // kWidth, takes no room.
    int32_t left = 1000;
    for (const auto& [name, width] : kColumns)
      if (chance_.oneIn(2) && left + width < kWidth) {
        dress(details.AddFieldObject(name, left, 0), left + width, typeOf(name));
        left += width + 100;
      }
    if (!chance_.oneIn(5)) return;
    const Hiding& hiding = chance_.any(kHidings);
    // The formula may name {?Least}, so its parameter has to be there before the formula is set.
    addParametersOf(report_, hiding.formula);
    decideByFormula(*definition().GetSection(AreaKind::Detail), SectionOption::Suppress, hiding.formula);
    made_.shown = hiding.left;
  }

  // A day is written like one also where its column has got a time.
  VRFieldValueType typeOf(const std::string& name) const {
    return name == "{sales.day}" ? vrDateField : fieldNamed(name).as<FieldDefinition>().ValueType();
  }
  // What a page shows of such fields depends on the records before.
  void dress(const FieldObject& field, int32_t right, VRFieldValueType type) {
    styled(field, right, kPlain);
    if (chance_.oneIn(5)) field.setSuppressIfDuplicated(true);
    if (chance_.oneIn(3)) write(field, type);
    // What follows is about numbers: zeros, decimals and currency.
    if (type != vrNumberField && type != vrCurrencyField && type != vrInt32sField) return;
    if (chance_.oneIn(5)) field.setSuppressIfZero(true);
    if (chance_.oneIn(3)) field.setDecimalPlaces(int16_t(chance_.below(4)));
    if (!chance_.oneIn(5)) return;
    field.setCurrencySymbolType(chance_.oneIn(2) ? vrCSTFixedSymbol : vrCSTFloatingSymbol);
    field.setUseOneSymbolPerPage(true);
  }
  // How values become text.
  void write(const FieldObject& field, VRFieldValueType type) {
    // A template, so that a list in braces of any one kind of constants can be given.
    const auto any = [&]<class T>(std::initializer_list<T> all) {
      return all.begin()[chance_.below(all.size())];
    };
    if (type == vrStringField) return;
    if (type == vrBooleanField)
      return field.setBooleanOutputType(any({vrTOrF, vrYesOrNo, vrYOrN, vrOneOrZero}));
    if (type == vrDateField || type == vrDateTimeField) {
      // The order and the types that follow are the report's own, so the defaults of Windows are
      // switched off first.
      field.setDateWindowsDefaultType(vrNotUsingWindowsDefaults);
      field.setDateOrder(any({vrYearMonthDay, vrDayMonthYear, vrMonthDayYear}));
      field.setMonthType(any({vrNumericMonth, vrLeadingZeroMonth, vrShortMonth}));
      field.setYearType(any({vrShortYear, vrLongYear, vrNoYear}));
      field.setLeadingDayType(any({vrShortLeadingDay, vrNoLeadingDay}));
      if (type == vrDateField) return;
      field.setTimeBase(any({vr12Hour, vr24Hour}));
      field.setSecondType(any({vrNumericSecond, vrNumericNoSecond}));
      return;
    }
    // What gets here is taken for a number, as texts, booleans and dates have returned above.
    field.setNegativeType(any({vrLeadingMinus, vrTrailingMinus, vrBracketed}));
    field.setDisplayReverseSign(chance_.oneIn(2));
    field.setRoundingType(any({vrRoundToHundredth, vrRoundToUnit, vrRoundToTen}));
    field.setThousandsSeparators(chance_.oneIn(2));
    if (chance_.oneIn(3)) field.setZeroValueString("none");
  }
  void showHeadings() {
    const GroupNameFieldDefinitions groups = report_.GroupNameFields();
    // Group names count from 1, as the levels do, and each level is set in by another 200.
    for (size_t level = 1; level <= names_.size(); ++level)
      show(band(report_, ("GH" + std::to_string(level)).c_str(), kLine), groups[int32_t(level)],
           int32_t(level) * 200, 5000);
  }
  // Such as a server can form them.
  void showTotalsOfGroups(const Section& footer) {
    constexpr VRSummaryType kTotals[] = {vrSTSum, vrSTMaximum, vrSTMinimum, vrSTCount};
    constexpr const char *kNumbers[] = {"{sales.price}", "{sales.stock}"},
                         *kOthers[] = {"{sales.name}", "{sales.due}", "{sales.sent}", "{people.born}"};
    if (chance_.oneIn(2))
      styled(footer.AddSummaryFieldObject(chance_.any(kNumbers), chance_.any(kTotals), 4000, 0), 5900, kBold);
    // Texts and dates cannot be summed, so 1 + below(3) passes over the first total and takes one
    // of the other three.
    if (chance_.oneIn(4))
      styled(footer.AddSummaryFieldObject(chance_.any(kOthers), kTotals[1 + chance_.below(3)], 8000, 0), 9900,
             kPlain);
    // That of the last record: a group of a month has several dates.
    if (chance_.oneIn(4)) show(footer, names_[chance_.below(names_.size())], 6000, 7900);
  }
  // Puts a count and a sum at the end of a level, as texts like "N1=12" and "S1=60", which
  // totalsInSql forms in the same way. of closes the bracket of the total, with the group before
  // it unless level is 0: Count ({sales.id}, {sales.country}).
  void showTotals(size_t level) {
    const std::string number = std::to_string(level);
    const Section footer = band(report_, level ? ("GF" + number).c_str() : "RF", kLine);
    const std::string of = level ? ", " + conditions_[level - 1] + ")" : ")";
    show(footer,
         formula("Count " + number, "\"N" + number + "=\" + ToText (Count ({sales.id}" + of + ", 0, \"\")"),
         0, 1900);
    show(footer,
         formula("Sum " + number, "\"S" + number + "=\" + ToText (Sum ({sales.pieces}" + of + ", 0, \"\")"),
         2000, 3900);
    // The totals further down, such as medians and percentages, are kept from reports that show
    // groups alone.
    if (onlyGroups_) return showTotalsOfGroups(footer);
    constexpr VRSummaryType kTotals[] = {vrSTSum,           vrSTAverage,     vrSTMaximum,
                                         vrSTMinimum,       vrSTCount,       vrSTDMedian,
                                         vrSTDistinctCount, vrSTPopVariance, vrSTDMode};
    if (chance_.oneIn(2))
      styled(footer.AddSummaryFieldObject("{sales.price}", chance_.any(kTotals), 4000, 0), 5900, kBold);
    if (level && chance_.oneIn(6))
      styled(report_.Sections()["GH" + number].AddSummaryFieldObject("Sum ({sales.pieces})", vrSTDPercentage,
                                                                     6000, 0, 0),
             7900, kPlain);
    if (chance_.oneIn(5))
      styled(footer.AddSummaryFieldObject("{sales.name}", vrSTDNthLargest, 8000, 0, 2), 9900, kBold);
    else if (chance_.oneIn(4))
      styled(footer.AddSummaryFieldObject("{sales.price}", vrSTDWeightedAvg, 8000, 0, "{sales.pieces}"), 9900,
             kBold);
  }

  // What groups tell, in places that a server which forms them may not think of.
  void restOnGroups() {
    if (chance_.oneIn(3)) showTotalsInside();
    if (chance_.oneIn(4)) colourByTotal(definition(), totalOf(chance_.below(names_.size() + 1)), chance_);
    if (chance_.oneIn(4)) runTotalOfGroups();
    if (chance_.oneIn(onlyGroups_ ? 9 : 3)) tellOfPlaces();
    if (chance_.oneIn(onlyGroups_ ? 15 : 5)) renameGroups(report_, chance_);
    for (const Area& area : report_.Areas())
      if (area.Kind() == vrGroupHeader && area.EnableHierarchicalGroupSorting()) totalTree();
    // Hides the inner levels of a report of groups, so it needs two at least. With three groups
    // levelsShown is 1 or 2: one level always stays, and one is always hidden. Header and footer
    // go together.
    if (!onlyGroups_ || names_.size() < 2 || !chance_.oneIn(3)) return;
    made_.levelsShown = 1 + chance_.below(names_.size() - 1);
    for (size_t level = made_.levelsShown + 1; level <= names_.size(); ++level)
      for (const char* area : {"GH", "GF"})
        report_.Areas()[area + std::to_string(level)].setHideForDrillDown(true);
  }
  // The texts in kTotals lack their closing bracket, which comes with the group. Level 0 gives a
  // total of the whole report.
  std::string totalOf(size_t level) {
    constexpr const char* kTotals[] = {"Sum ({sales.pieces}", "Count ({sales.id}", "Maximum ({sales.price}",
                                       "Count ({sales.stock}"};
    return chance_.any(kTotals) + (level ? ", " + conditions_[level - 1] + ")" : ")");
  }
  // Totals of groups, within these or in the details.
  void showTotalsInside() {
    // below(within + 1) draws a level from 0 to within, so a total is of the whole report, of a
    // group around the line or of that very group.
    const size_t within = 1 + chance_.below(names_.size());
    const Section line =
        report_.Areas()[chance_.oneIn(2) ? "D" : "GH" + std::to_string(within)].Sections().Add();
    line.setHeight(kLine);
    for (int32_t number = 0; number < 2; ++number)
      show(line, formula("Inside " + std::to_string(number), totalOf(chance_.below(within + 1))),
           number * 2000, number * 2000 + 1900);
  }
  // What a group's header or footer tells of where it stands.
  void tellOfPlaces() {
    // The last two share the variable groups: one counts it up, the other reads it. Either may be
    // drawn without the other.
    constexpr const char* kPlaces[] = {"GroupNumber",
                                       "RecordNumber",
                                       "if InRepeatedGroupHeader then \"again\"",
                                       "if OnFirstRecord then \"begin\" else if OnLastRecord then \"end\"",
                                       "Previous ({sales.pieces})",
                                       "NextIsNull ({sales.stock})",
                                       "WhilePrintingRecords; NumberVar groups := groups + 1",
                                       "WhilePrintingRecords; NumberVar groups; groups * 2"};
    for (int32_t number = 0; number < 2; ++number) {
      const std::string level = std::to_string(1 + chance_.below(names_.size()));
      const Section line = report_.Areas()[(chance_.oneIn(2) ? "GH" : "GF") + level].Sections().Add();
      line.setHeight(kLine);
      show(line, formula("Place " + std::to_string(number), chance_.any(kPlaces)), 0, 1900);
    }
  }
  // With what lies below each of its groups.
  void totalTree() {
    const Section line = report_.Areas()["GF" + std::to_string(names_.size())].Sections().Add();
    line.setHeight(kLine);
    const FieldObject total = line.AddSummaryFieldObject("{sales.stock}", vrSTSum, 0, 0);
    // Each group's sum then takes in the groups below it in the tree that arrangeTree has made.
    total.Field().as<SummaryFieldDefinition>().setHierarchicalSummaryType(vrSummaryAcrossHierarchy);
  }
  // One value of each group, which all its records have.
  void runTotalOfGroups() {
    // Adds one value at each group of the level. The field is that of the level or of one around
    // it. At level 2 the total may begin anew with each group of level 1; at level 1 nothing lies
    // outside, so it runs on.
    const size_t level = 1 + chance_.below(names_.size());
    const RunningTotalFieldDefinition total = report_.RunningTotalFields().Add("Groups");
    total.SetSummarizedField(names_[chance_.below(level)]);
    total.setSummaryType(chance_.oneIn(2) ? vrSTCount : vrSTDistinctCount);
    total.setEvaluateGroupNumber(int16_t(level));
    if (level > 1 && chance_.oneIn(2)) total.setResetGroupNumber(int16_t(level - 1));
    const Section line = report_.Areas()["GF" + std::to_string(level)].Sections().Add();
    line.setHeight(kLine);
    show(line, "{#Groups}", 0, 1900);
  }

  // The sum of the pieces so far, from the beginning of the report or of a group.
  void runTotal() {
    // 0 means that the total never begins anew. The level is noted, because runningTotalsInSql has
    // to divide the records the same way.
    made_.runningLevel = chance_.below(names_.size() + 1);
    const RunningTotalFieldDefinition total = report_.RunningTotalFields().Add("Run");
    total.SetSummarizedField("{sales.pieces}");
    total.setSummaryType(vrSTSum);
    if (*made_.runningLevel) total.setResetGroupNumber(int16_t(*made_.runningLevel));
    // A section of its own, so the running total still appears for records whose first section
    // showDetails suppresses.
    const Section line = report_.Areas()["D"].Sections().Add();
    line.setHeight(kLine);
    show(line, formula("Run", "\"R=\" + ToText ({#Run}, 0, \"\")"), 0, 1900);
  }

  // Totals that count only some records, and begin anew where a field changes.
  void runOtherTotal() {
    // Nothing of this total is noted in made_, so the queries do not foretell it.
    const RunningTotalFieldDefinition total = report_.RunningTotalFields().Add("Other");
    total.SetSummarizedField("{sales.price}");
    total.setSummaryType(chance_.oneIn(2) ? vrSTMaximum : vrSTCount);
    if (chance_.oneIn(2))
      total.setEvaluateConditionFormula("{sales.pieces} mod 2 = 0");
    else
      total.SetEvaluateConditionField(column("name"));
    if (chance_.oneIn(2)) total.SetResetConditionField(column("country"));
    const Section line = report_.Areas()["D"].Sections().Add();
    line.setHeight(kLine);
    show(line, "{#Other}", 2000, 3900);
  }

  void countPages() {
    styled(band(report_, "PF", kLine).AddSpecialVarFieldObject(vrSVTPageNofM, 0, 0), 3000, kPlain);
  }

  // The groups of a level by their totals, or those alone that have enough.
  void chooseGroups() {
    // Noted in both cases, because ORDER BY the groups no longer tells which groups appear or in
    // what order.
    made_.choosesGroups = true;
    const size_t level = 1 + chance_.below(names_.size());
    const std::string number = std::to_string(level);
    if (chance_.oneIn(3)) {
      // The parameter is added before the selection formula that names it.
      addParametersOf(report_, "{?Least}");
      report_.setGroupSelectionFormula("Sum ({sales.pieces}, " + conditions_[level - 1] + ") > {?Least} * 8");
      return;
    }
    constexpr VRSummaryType kTotals[] = {vrSTSum, vrSTMaximum, vrSTCount};
    Chance own = chance_.apart();
    const Section footer = report_.Sections()["GF" + number];
    const int32_t top = onlyGroups_ ? kLine : 0;  // below the totals of groups, which take the whole line
    footer.setHeight(top + kLine);
    // Has to come before rankGroups, which needs a summary of the group to rank by.
    styled(footer.AddSummaryFieldObject("{sales.pieces}", own.any(kTotals), 6000, top), 7900, kBold);
    rankGroups(report_.Areas()["GH" + number], chance_);
  }

  void setOptions() {
    for (const Section& section : report_.Sections()) {
      if (chance_.oneIn(4)) section.setKeepTogether(chance_.oneIn(2));
      if (chance_.oneIn(8)) section.setSuppressIfBlank(true);
      if (chance_.oneIn(12)) section.setNewPageAfter(true);
      if (chance_.oneIn(12)) section.setNewPageBefore(true);
      if (chance_.oneIn(12)) section.setPrintAtBottomOfPage(true);
      if (chance_.oneIn(12)) section.setResetPageNumberAfter(true);
    }
    for (size_t level = 1; level <= names_.size(); ++level) {
      const Area header = report_.Areas()["GH" + std::to_string(level)];
      // Sections count from 1, so this is the header's first one.
      if (chance_.oneIn(6)) header.Sections()[1].setSuppress(true);
      if (chance_.oneIn(3)) header.setRepeatGroupHeader(true);
      if (chance_.oneIn(4)) header.setKeepGroupTogether(true);
      if (!chance_.oneIn(10)) continue;
      // What follows is printed over this section, so texts may lie upon one another.
      header.Sections()[1].setUnderlaySection(true);
      made_.overlaps = true;
    }
    for (const Area& area : report_.Areas()) {
      if (chance_.oneIn(12)) area.setKeepTogether(true);
      if (chance_.oneIn(24)) area.setNewPageAfter(true);
      if (chance_.oneIn(24)) area.setNewPageBefore(true);
      if (chance_.oneIn(24)) area.setPrintAtBottomOfPage(true);
      if (chance_.oneIn(24)) area.setResetPageNumberAfter(true);
    }
    // The id is always among the sort fields and differs for each sale, so no two rows should be
    // equal and none is lost.
    if (chance_.oneIn(8)) report_.setEnableSelectDistinctRecords(true);
  }

  RDReportDefinition& definition() const { return *documentOf(report_.get()).GetReportDefinition(); }
  Object column(const std::string& name) const {
    return report_.Database().Tables()[1].Fields().GetItemByName(name);
  }
  Object fieldNamed(const std::string& name) const {
    // Takes off the braces and then what goes before the dot: "{sales.day}" gives "sales.day" and
    // "day". A formula has no dot and is found by what follows the "@". Parameters and running
    // totals are not known here.
    const std::string inner = name.substr(1, name.size() - 2), field = inner.substr(inner.find('.') + 1);
    if (inner[0] == '@') return report_.FormulaFields().GetItemByName(inner.substr(1));
    return report_.Database().Tables()[inner.starts_with("people") ? 2 : 1].Fields().GetItemByName(field);
  }
  // Answers the name as other formulas and field objects write it, so a call can stand where a
  // field is expected.
  std::string formula(const std::string& name, const std::string& text) const {
    report_.FormulaFields().Add(name, text);
    return "{@" + name + "}";
  }
  static void show(const Section& section, const Value& field, int32_t left, int32_t right) {
    styled(section.AddFieldObject(field, left, 0), right, kPlain);
  }

  RandomReport& made_;
  const Report& report_;
  const SampleDatabase& shop_;
  Chance chance_;
  // Drawn from chance_ while the members are being made, so it has to be declared after it.
  const bool onlyGroups_ = chance_.oneIn(3);     // The report shows no record.
  bool namesNull_ = false;                       // Named groups tell null from 0.
  std::vector<std::string> names_, conditions_;  // of the groups' fields, and with their periods
};

// GROUP BY and PARTITION BY take no direction. "pieces DESC" gives "pieces"; a text without "
// DESC" comes back whole, since find then gives npos.
static std::string withoutDirection(const std::string& group) {
  return group.substr(0, group.find(" DESC"));
}

}  // namespace random_report

using random_report::withoutDirection;

// The bytes "B1" become X'4231' for SQLite and '\x4231' for PostgreSQL. The blanks between the
// digits go first.
static std::string inSql(BackEnd server, std::string_view bytes) {
  std::string digits = hexOf(bytes);
  std::erase(digits, ' ');
  return (server == BackEnd::Sqlite ? "X'" : "'\\x") + digits + "'";
}

// The seeds are fixed, so each call gives the same rows, and the servers differ just in the type
// and the writing of the faces. later and odd are dice of their own: what they draw does not shift
// the columns drawn from chance.
std::string randomShop(BackEnd server) {
  using namespace random_report;
  Chance chance(1);
  std::string all =
      "CREATE TABLE sales(id int, cause int, country varchar(20), name varchar(20), price numeric(8, 2), "
      "pieces int, day date, sent timestamp, paid boolean, "
      "note varchar(200), html varchar(200), rtf varchar(200), stock int, due date);"
      "CREATE TABLE people(name varchar(20), born int, face " +
      std::string(server == BackEnd::Sqlite ? "blob" : "bytea") +
      ");"
      "CREATE TABLE capitals(country varchar(20), capital varchar(20));"
      "CREATE TABLE odd(id int, word varchar(20), code char(6), size double precision, big bigint, "
      "cost numeric(12, 4), at time, moment timestamp);"
      "INSERT INTO capitals VALUES ('Peru', 'Lima'), ('Norway', 'Oslo'), ('Åland', 'Mariehamn');";
  // One row for each name that a sale can have, as addSales joins by it. A face is null one time
  // in four.
  for (const char* name : kNames) {
    const uint32_t year = 1970 + chance.below(30);
    const std::string face = writeBitmapFile(Bitmap(6 + int(chance.below(9)), 9));
    all += "INSERT INTO people VALUES (" + std::string(name) + ", " + std::to_string(year) + ", " +
           (chance.oneIn(4) ? "NULL" : inSql(server, face)) + ");";
  }
  Chance later(2);
  for (int id = 1; id <= kSales; ++id) {
    const std::string stock = later.oneIn(5) ? "NULL" : std::to_string(1 + later.below(9)),
                      due = later.oneIn(5) ? "NULL" : "'2024-05-0" + std::to_string(1 + later.below(7)) + "'";
    // The cents run from 10 to 99, so they always have two digits and a price is 0.10 at least.
    const std::string price =
        chance.oneIn(9) ? "NULL"
                        : std::to_string(chance.below(90)) + "." + std::to_string(10 + chance.below(90));
    // Month and day without the year: "3-11" becomes '2024-03-11' below.
    const std::string day = std::to_string(1 + chance.below(6)) + "-" + std::to_string(10 + chance.below(3));
    std::string words;
    // From 3 this makes eight times d, seven times c and six times b. The most are 14 words, 105
    // characters with their blanks, so note, html and rtf stay within the 200 that PostgreSQL
    // enforces.
    for (uint32_t left = chance.below(15); left; --left)
      words += " " + std::string(5 + left % 4, char('a' + left));
    // below(id) gives 0 to id - 1, so a cause is an earlier sale or, with 0, none. arrangeTree
    // relies on that.
    const std::string country = chance.any(kCountries), name = chance.any(kNames),
                      pieces = std::to_string(chance.below(12)),
                      cause = chance.oneIn(3) ? "NULL" : std::to_string(chance.below(size_t(id)));
    // The hours go from 10 to 14, so both halves of a day occur.
    const std::string sent = "'2024-07-1" + std::to_string(chance.below(3)) + " " +
                             std::to_string(10 + chance.below(5)) + ":" +
                             std::to_string(10 + chance.below(50)) + ":00'";
    constexpr const char* kPaid[] = {"true", "true", "false", "NULL"};
    all += "INSERT INTO sales VALUES (" + std::to_string(id) + ", " + cause + ", " + country + ", " + name +
           ", " + price + ", " + pieces + ", '2024-0" + day + "', " + (chance.oneIn(9) ? "NULL" : sent) +
           ", " + chance.any(kPaid) + ", 'Note" + words + "', 'Some <b>bold" + words +
           "</b><br>and <i>more</i>', '{\\rtf1 Plain {\\b bold" + words + "}\\par and {\\i more}}', " +
           stock + ", " + due + ");";
  }
  Chance odd(3);
  for (int id = 1; id <= kSales; ++id) {
    // Some ids are missing, so not every sale has a row in odd.
    if (odd.oneIn(10)) continue;
    all += "INSERT INTO odd VALUES (" + std::to_string(id);
    // Adds one value and its comma. The calls have to follow the columns of the table odd.
    const auto add = [&](const auto& values) {
      all += std::string(", ") + odd.any(values);
    };
    add(kOddWords);
    add(kOddCodes);
    add(kOddSizes);
    add(kOddCounts);
    add(kOddCosts);
    add(kOddTimes);
    add(kOddMoments);
    all += ");";
  }
  return all;
}

// Makes texts comparable where case does not count. Just A to Z are lowered; the bytes of other
// letters in UTF-8 lie outside that range and stay. The capital sigma becomes the final one, also
// where RTF writes it as a number. Each replacement does not contain what it replaces, so the
// loops end.
std::string withoutCase(std::string shown) {
  constexpr std::pair<std::string_view, std::string_view> kSameLetters[] = {{"Σ", "ς"},
                                                                            {"\\u931?", "\\u962?"}};
  std::ranges::transform(shown, shown.begin(),
                         [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; });
  for (const auto& [one, other] : kSameLetters)
    for (size_t at; (at = shown.find(one)) != shown.npos;) shown.replace(at, one.size(), other);
  return shown;
}

RandomReport RandomReport::design(const client::Application& application, const SampleDatabase& shop,
                                  uint32_t seed) {
  RandomReport made{.report = newReport(application, "Random")};
  addSales(made.report, shop);
  // All sections begin suppressed, and the Designer then asks band for those it fills.
  for (const client::Section& section : made.report.Sections()) section.setSuppress(true);
  random_report::Designer(made, shop, seed).design();
  return made;
}

// Groups come first, then the sort fields, then the id. The group "pieces DESC" and the sort
// "price, " give " ORDER BY pieces DESC, price, id".
std::string RandomReport::orderInSql() const {
  std::string order = " ORDER BY ";
  for (const std::string& group : groups) order += group + ", ";
  return order + sort + "id";
}

// condition says which records the report reads, shown which of them it does not suppress. Both
// have to hold valid SQL, as they are put in without a look.
std::string RandomReport::recordsInSql() const {
  return "SELECT '#' || id FROM sales WHERE " + condition + " AND " + shown + orderInSql();
}

// To be called only if runningLevel is set. Up to that level the groups divide the records, and at
// 0 the sum runs through all. Because the id ends the order, no two rows are peers and each adds
// its own pieces. shown is left out, since the total also counts and appears for suppressed
// records.
std::string RandomReport::runningTotalsInSql() const {
  std::string parts;
  for (size_t i = 0; i < *runningLevel; ++i)
    parts += (i ? ", " : "PARTITION BY ") + withoutDirection(groups[i]);
  return "SELECT 'R=' || sum(pieces) OVER (" + parts + orderInSql() + ") FROM sales WHERE " + condition +
         orderInSql();
}

// level may be 0 to the number of groups. At 0 there is neither GROUP BY nor ORDER BY, and one row
// is the total of all. Suppressed records count in totals, so shown has no place here either.
std::string RandomReport::totalsInSql(size_t level) const {
  std::string by, order;
  for (size_t i = 0; i < level; ++i) {
    order += (i ? ", " : " ORDER BY ") + groups[i];
    by += (i ? ", " : " GROUP BY ") + withoutDirection(groups[i]);
  }
  const std::string number = std::to_string(level);
  return "SELECT 'N" + number + "=' || count(*) || ' S" + number + "=' || sum(pieces) FROM sales WHERE " +
         condition + by + order;
}

ShopOnBothServers::ShopOnBothServers()
    : sqlite(BackEnd::Sqlite, randomShop(BackEnd::Sqlite)),
      postgres(BackEnd::Postgres, randomShop(BackEnd::Postgres)),
      application(client::Application::create()) {
  // addTable passes the user for PostgreSQL but no password, so the application logs on once
  // before any report is made.
  application.LogOnServer("XQSODBC.DLL", postgres.server(), {}, kPostgresUser, kPostgresPassword);
}

// Runs while the servers and the application still exist, as members go after the body. failureOf
// turns a failure into text, so CHECK can report it here.
ShopOnBothServers::~ShopOnBothServers() {
  CHECK(failureOf([&] { application.LogOffServer("XQSODBC.DLL", postgres.server(), {}, kPostgresUser); }) ==
        "");
}

}  // namespace vr
