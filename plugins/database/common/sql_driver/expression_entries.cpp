// The entries for SQL expressions: how names are quoted, which functions there are, and whether a text is an
// expression. sql_api.h tells what the parameters without a name are.
#include <deque>

#include "plugins/database/common/sql_driver/handles.h"
#include "plugins/database/common/sql_driver/library.h"

namespace vr::sql {
namespace {

// The values index groups_ and, with it, the lists that the caller gets, so their order matters.
// AggregateGroup has to stay last, since it gives groups_ its size.
enum FunctionGroup : uint8_t {
  ConversionGroup,
  NumericGroup,
  SystemGroup,
  StringGroup,
  MomentGroup,
  AggregateGroup
};
// One bit for each database, so that InBoth is the two together and a mask can test for either.
enum FunctionHome : uint8_t { InSqlite = 1, InPostgres = 2, InBoth = 3 };

// One row describes several functions that have the same group, home and signature.
struct KnownFunctions {
  FunctionGroup group;
  FunctionHome home;
  // A letter for the result, then one for each argument: Number, String, Date, Time, Moment (a date-time),
  // "*" for any. Without brackets, the function is written without them too.
  std::string_view signature;
  // Exactly one space stands between two names, because the constructor below steps over one
  // character after each.
  std::string_view names;
};
// A function with several forms has a row for each, as round and substr do, and each form gets its
// own number. A name put in anywhere but at the end shifts the numbers of those after it.
constexpr KnownFunctions kKnownFunctions[] = {
    {ConversionGroup, InPostgres, "S(*S)", "to_char"},
    {ConversionGroup, InPostgres, "N(SS)", "to_number"},
    {ConversionGroup, InPostgres, "D(SS)", "to_date"},
    {NumericGroup, InBoth, "N()", "pi"},
    {NumericGroup, InBoth, "N(N)",
     "abs acos asin atan ceil cos degrees exp floor ln log10 radians round sign sin sqrt tan trunc"},
    {NumericGroup, InBoth, "N(NN)", "atan2 mod power round"},
    {SystemGroup, InBoth, "*(**)", "coalesce nullif"},
    {SystemGroup, InPostgres, "S", "current_user"},
    {SystemGroup, InPostgres, "S()", "current_database"},
    {StringGroup, InBoth, "S(S)", "lower ltrim rtrim trim upper"},
    {StringGroup, InBoth, "N(S)", "length"},
    {StringGroup, InBoth, "S(SSS)", "replace"},
    {StringGroup, InBoth, "S(SN)", "substr"},
    {StringGroup, InBoth, "S(SNN)", "substr"},
    {StringGroup, InSqlite, "N(SS)", "instr"},
    {StringGroup, InSqlite, "N(S)", "unicode"},
    {StringGroup, InSqlite, "S(N)", "char"},
    {StringGroup, InPostgres, "N(SS)", "strpos"},
    {StringGroup, InPostgres, "N(S)", "ascii"},
    {StringGroup, InPostgres, "S(N)", "chr"},
    {StringGroup, InPostgres, "S(S)", "initcap reverse"},
    {StringGroup, InPostgres, "S(SN)", "left lpad repeat right rpad"},
    {MomentGroup, InBoth, "D", "current_date"},
    {MomentGroup, InBoth, "T", "current_time"},
    {MomentGroup, InBoth, "M", "current_timestamp"},
    {MomentGroup, InBoth, "D(M)", "date"},
    {MomentGroup, InSqlite, "T(M)", "time"},
    {MomentGroup, InSqlite, "M(M)", "datetime"},
    {MomentGroup, InSqlite, "N(M)", "julianday"},
    {MomentGroup, InSqlite, "S(SM)", "strftime"},
    {MomentGroup, InPostgres, "N(SM)", "date_part"},
    {MomentGroup, InPostgres, "M(SM)", "date_trunc"},
    {MomentGroup, InPostgres, "D(NNN)", "make_date"},
    {AggregateGroup, InBoth, "N(N)", "avg stddev_pop stddev_samp sum var_pop var_samp"},
    {AggregateGroup, InBoth, "N(*)", "count"},
    {AggregateGroup, InBoth, "*(*)", "max min"},
};

// The "*" of a signature ends up in the default, as Unknown.
FieldType typeOfLetter(char letter) {
  switch (letter) {
    case 'N': return FieldType::Number;
    case 'S': return FieldType::String;
    case 'D': return FieldType::Date;
    case 'T': return FieldType::Time;
    case 'M': return FieldType::DateTime;
    default: return FieldType::Unknown;
  }
}

// Owns everything that its lists point to: names, argument types and the arrays of functions. The
// pointers are good only as long as the block itself, so it lives until
// SQLFreeFunctionInfoFromServer takes it back.
class FunctionInfoBlock : public SQLFunctionInfo {
 public:
  // Lists the functions that are at home in all of `homes`.
  explicit FunctionInfoBlock(FunctionHome homes) {
    // It counts the functions of all databases, so each has the same number everywhere.
    uint32_t identifier = 0;
    for (const KnownFunctions& row : kKnownFunctions) {
      std::vector<FieldType>& arguments = arguments_.emplace_back();
      // For "S(*S)" this walks over "(*S)", drops the brackets and leaves Unknown and String. The
      // vector is complete before its data() is handed out below.
      for (const char letter : row.signature.substr(1))
        if (letter != '(' && letter != ')') arguments.push_back(typeOfLetter(letter));
      // With "lower ltrim", the first name has 5 letters and the next begins at 6. For the last
      // name find() gives npos, so substr takes the rest, and the step then lands behind the end.
      for (size_t at = 0; at < row.names.size(); at += names_.back().size() + 1) {
        names_.emplace_back(row.names.substr(at, row.names.find(' ', at) - at));
        ++identifier;
        // Each wanted bit must be there. For InSqlite (1) a row with InBoth passes, as 3 & 1 is 1;
        // for InBoth (3) a row with InSqlite is left out, as 1 & 3 is not 3. The number has been
        // counted before this test, so skipped functions use theirs up too.
        if ((row.home & homes) != homes) continue;
        groups_[row.group].push_back(
            {.name = names_.back().c_str(),
             .identifier = identifier,
             .result = typeOfLetter(row.signature[0]),
             .arguments = arguments.data(),
             .argumentCount = uint16_t(arguments.size()),
             .flags = row.signature.size() == 1 ? SQLFunction::kWithoutParentheses : uint16_t(0)});
      }
    }
    // This has to come last, since push_back may move the arrays of groups_ and leave earlier
    // pointers dangling.
    for (size_t i = 0; i < std::size(lists); ++i) lists[i] = {groups_[i].data(), uint16_t(groups_[i].size())};
  }

 private:
  // A deque does not move its elements when it grows at the end. In a vector, short strings would
  // move with their characters, and the c_str() pointers already given out would break.
  std::deque<std::string> names_;
  std::deque<std::vector<FieldType>> arguments_;
  std::vector<SQLFunction> groups_[AggregateGroup + 1];
};

// Finds the table at a location, or the command that follows when the location begins with
// kSQLCommandMark. Empty when nothing is found.
std::optional<Table> findSource(Connection& connection, const char* location) {
  if (*location != kSQLCommandMark) return findTable(connection, location);
  std::string text = location + 1;
  // The size counts the terminating zero. The block only points into `text`, which therefore has
  // to outlive the call of find.
  const SQLTablePrivateInfo command = {
      .dataSize = uint16_t(text.size() + 1), .kind = kSQLCommandTextData, .data = text.data()};
  auto found = driverPart().find(connection, location, TableKind::Recurring, /*knownName=*/{}, &command);
  return found ? std::optional(std::move(found->table)) : std::nullopt;
}

}  // namespace

// An empty name in quotes is just the two characters that are wanted.
VR_DRIVER_ENTRY(sql_entry, SQLGetQuoteCharInfoFromServer)
(SQLSession, char** characters, DriverMessage message) {
  return answer(message, [&] { *characters = newDriverText(quoteName("")); });
}

// The pointer comes by value, so the caller's own copy keeps the old address and must not be used
// again.
VR_DRIVER_ENTRY(sql_entry, SQLFreeQuoteCharInfoFromServer)(char* characters, DriverMessage) {
  freeDriverText(&characters);
  return DriverCode::Ok;
}

// Without a session the database is not known, so only functions that both have are listed.
VR_DRIVER_ENTRY(sql_entry, SQLGetFunctionInfoFromServer)
(SQLSession session, SQLFunctionInfo** info, uint16_t, DriverMessage message) {
  return answer(message, [&] {
    *info = new FunctionInfoBlock(!session ? InBoth : sessionOf(session)->isSqlite() ? InSqlite : InPostgres);
  });
}

// The block is taken back as the type it was created with, because the storage behind the lists
// belongs to that type.
VR_DRIVER_ENTRY(sql_entry, SQLFreeFunctionInfoFromServer)(SQLFunctionInfo* info, DriverMessage) {
  takeBack<FunctionInfoBlock>(info);
  return DriverCode::Ok;
}

// The expression stands in the WHERE clause too, where an aggregate is refused.
VR_DRIVER_ENTRY(sql_entry, SQLParseSQLExpressionOnServer)
(SQLSession session, const char* text, uint16_t tableCount, const char* const* locations,
 const char* const* aliases, FieldType* type, uint16_t* length, DriverMessage message) {
  return answer(message, [&] {
    const Transaction transaction(sessionOf(session));
    std::vector<std::string> names(aliases, aliases + tableCount), sources;
    // PostgreSQL cuts long names, so two long aliases with the same beginning could become one
    // there.
    if (!sessionOf(session)->isSqlite()) names = distinctWhenCut(std::move(names));
    for (uint16_t i = 0; i < tableCount; ++i) {
      const auto table = findSource(*transaction, locations[i]);
      if (!table) throw Failure(DriverCode::FileNotFound, textId::sqlNoSuchTable, {locations[i]});
      sources.push_back(sourceOf(*table) + " AS " + quoteName(names[i]));
    }
    const std::string value = enclosedExpression(valueText(text));
    // An expression may use no table at all, and then the query has no FROM.
    const std::string select =
        "SELECT " + value + " AS value" + (sources.empty() ? "" : " FROM " + joined(sources, ", "));
    // IS NULL makes a condition out of a value of whatever type, where PostgreSQL would refuse a
    // bare number after WHERE. The condition serves only to get the column; describeResult
    // receives the query without it. The select list has one expression, hence at(0).
    const FieldDescription field = describeResult(
        *transaction, select, transaction->resultColumns(select + " WHERE " + value + " IS NULL").at(0));
    *type = field.type;
    *length = field.length;
  });
}

}  // namespace vr::sql
