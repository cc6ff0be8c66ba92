/*
 * Checks how the text of an SQL expression gets a type, a length and a list of fields. The builder
 * first works on the text itself, with the tables of the report and the functions that the server
 * lists, and it turns to the server for what it cannot settle. The fixture's server keeps the
 * texts it was asked about, so the tests can tell which of the two gave an answer. The later tests
 * follow the result into stored reports and into the chain of errors.
 */
#include "report/fields/sql_expression.h"

#include <doctest/doctest.h>

#include "report/fields/special_fields.h"
#include "support/test_report.h"

using namespace vr;
using enum FieldType;

namespace {

struct OnServer {
  TestReport report;
  OnServer() {
    // Static arrays outlive this constructor, so the pointers to them in the function lists stay
    // valid. USER takes no arguments and has a null pointer with a count of 0.
    static const FieldType text[] = {String}, numbers[] = {Number, Int32s}, any[] = {Unknown, Unknown},
                           interval[] = {Unknown, Int32s, FieldType::DateTime};
    static const SQLNamedValue day[] = {{"SQL_TSI_DAY"}};
    using F = DBScalarFunction;
    auto& functions = server().functions;
    functions[F::String] = {{"UCASE", 1, String, text, 1, SQLFunction::kEscaped}};
    // ROUND is listed once for each number of arguments, so ROUND(Amount) and ROUND(.5, 2) are
    // both found.
    functions[F::Numeric] = {{"ROUND", 2, Number, numbers, 1}, {"ROUND", 3, Number, numbers, 2}};
    functions[F::System] = {{"IFNULL", 4, Unknown, any, 2},
                            {"USER", 5, String, nullptr, 0, SQLFunction::kWithoutParentheses}};
    functions[F::DateTime] = {
        {"TIMESTAMPADD", 6, FieldType::DateTime, interval, 3, SQLFunction::kEscaped, day, 1}};
    functions[F::Aggregate] = {{"SUM", 7, Number, numbers, 1}};
    // Differs from the 8 bytes that a number gets locally, so a length of 12 can be recognized as
    // the server's answer.
    server().expressionLength = 12;
  }
  TestServer& server() { return report.database().server(); }
  // A refused text is not a failure: Build returns success and leaves accepted false. An error
  // code means that the builder itself could not work.
  SQLExpressionResult build(std::string_view text) {
    SQLExpressionResult result;
    must(report.definition().GetSQLExpressionTextBuilder().Build(text, result));
    return result;
  }
};

}  // namespace

TEST_CASE_FIXTURE(OnServer, "Common SQL gets its type, its length and its fields without the server") {
  // A text length includes one for the end. Name has 41, so joining it adds just the 7 characters
  // of the literal, where the doubled quote is one, and 15 of Country: 63 in all. IFNULL takes the
  // longer argument, here 18 characters and one more. A string function gives at least 255, but
  // 301 for a literal of 300.
  const struct {
    std::string text;
    FieldType type;
    uint16_t length;
    std::vector<std::string> fields;
  } cases[] = {
      {"Orders.Amount * (1 - orders.DISCOUNT)", Currency, 8, {"Orders.Amount", "Orders.Discount"}},
      {"-\"Orders\".\"Quantity\" + `Orders`.[Quantity] % 1.5e+2", Number, 8, {"Orders.Quantity"}},
      {"Name || ', it''s ' + Country", String, 41 + 7 + 15, {"Customers.Name", "Customers.Country"}},
      {"{fn ucase(Customers.Name)}", String, 255, {"Customers.Name"}},
      {"ROUND(Amount) + ROUND(.5, 2)", Number, 8, {"Orders.Amount"}},
      {"{fn ucase('" + std::string(300, 'x') + "')}", String, 301, {}},
      {"IFNULL(Country, '')", String, 16, {"Customers.Country"}},
      {"IFNULL(Country, 'Nobody has told it')", String, 19, {"Customers.Country"}},
      {"IFNULL(Quantity, Amount)", Currency, 8, {"Orders.Quantity", "Orders.Amount"}},
      {"user", String, 255, {}},
      {"{fn TIMESTAMPADD(SQL_TSI_DAY, 1, {d '2001-01-15'})}", FieldType::DateTime, 8, {}},
  };
  for (auto& c : cases) {
    CAPTURE(c.text);
    const SQLExpressionResult result = build(c.text);
    CHECK(result.accepted);
    CHECK(result.type == c.type);
    CHECK(result.length == c.length);
    // Names come back with their table and in the spelling of the database, whatever the text
    // used, and in the order in which the text has them.
    CHECK(result.fieldNames == c.fields);
  }
  CHECK(server().askedExpressions.empty());
}

TEST_CASE_FIXTURE(OnServer, "What is wrong, or unknown here, is left to the server") {
  // Some of these fail by the way they are written: UCASE is listed as escaped and needs {fn ...},
  // USER takes no parentheses, and a quoted name must match in case, unlike a bare one.
  for (std::string text :
       {"Id", "Orders.Nothing", "Orders.Notes", "Orders.Photo", "Amount + Name", "(1", "1 2", "'open", "1e",
        "SUM(Amount)", "UCASE(Name)", "ROUND(Name)", "IFNULL(Name, Amount)", "USER()", "1 --2",
        "1; DROP TABLE Orders", "CASE WHEN Shipped THEN 1 END", "\"amount\"", "\"orders\".Amount"}) {
    CAPTURE(text);
    CHECK_FALSE(build(text).accepted);
    CHECK(server().askedExpressions.back() == text);
  }
  // Deep nesting has to end in a refusal, not in an exhausted stack.
  CHECK_FALSE(build(std::string(100000, '(')).accepted);

  server().askedExpressions.clear();
  server().expressionType = Number;
  CHECK_FALSE(build("").accepted);
  CHECK(server().askedExpressions.empty());
  const SQLExpressionResult result = build("Amount + (SELECT 1)");
  // The subquery is beyond the local check, so type and length are the server's, and no field
  // names are known.
  CHECK((result.accepted && result.type == Number && result.length == 12 && result.fieldNames.empty()));
  // The server can compile these, but an expression with memo or binary values is still refused.
  for (FieldType unusable : {TransientMemo, PersistentMemo, Blob}) {
    server().expressionType = unusable;
    CHECK_FALSE(build("Orders.Notes").accepted);
  }
}

TEST_CASE_FIXTURE(OnServer, "An error tells where the text is wrong, but for a failure of the server") {
  RDSQLExpressionFieldDefinition* expression = nullptr;
  must(report.fields().GetSQLExpressionField("Odd", expression));
  const auto refusal = [&](std::string text) {
    expression->SetExpressionText(std::move(text));
    CHECK(expression->Check() == error::sqlExpressionNotCompiled);
    CHECK(findFailedSQLExpression(report.fields(), QMGetCurrentError()) == expression);
    return FindSQLExpressionError(QMGetCurrentError())->begin;
  };
  for (std::string marked :
       {"Amount + |Orders.Nothing * 2", "Amount * |Name", "2 - |Country", "(1|", "1 |2", "ROUND(|Nothing)",
        "1 + |ROUND(Name)", "{fn |nothing(1)}", "Name || |'open", "1 |; DROP TABLE Orders", "|"}) {
    CAPTURE(marked);
    std::string text = marked;
    // The last bar is the mark, since the text may hold the operator ||. In the text that ends
    // with 'open the mark is at 8, and with the bar erased the quote stands at 8.
    const size_t place = marked.rfind('|');
    CHECK(refusal(text.erase(place, 1)) == place);
  }
  // Nothing is wrong with the text this time: the list of functions cannot be had, so the error
  // has no place in the text.
  server().functionsAnswer = DriverCode::MemoryFull;
  CHECK(refusal("Amount") == SQLExpressionErrorInfo::kNoPlace);
}

TEST_CASE_FIXTURE(OnServer, "The check follows the tables, and recovers from a server's failure") {
  server().functionsAnswer = DriverCode::MemoryFull;
  SQLExpressionResult result;
  CHECK(report.definition().GetSQLExpressionTextBuilder().Build("Amount", result) ==
        error::sqlParserNotInitialized);
  CHECK(QMGetCurrentError()->GetRootCode() == error::memoryFull);
  // The failure is not remembered, so the next Build asks for the functions again and succeeds.
  server().functionsAnswer = DriverCode::Ok;
  CHECK(build("Amount").accepted);
  report.database().renameTable("Orders", "Sales");
  CHECK_FALSE(build("Orders.Amount").accepted);
  // The bare name is looked up in the tables as they are now, so the new table name comes back.
  CHECK(build("Amount").fieldNames == std::vector<std::string>{"Sales.Amount"});
}

TEST_CASE_FIXTURE(OnServer, "A report that is opened leaves what only the server can check for later") {
  RDSQLExpressionFieldDefinition* expression = nullptr;
  must(report.fields().GetSQLExpressionField("Odd", expression));
  expression->SetExpressionText("Amount + (SELECT 1)");
  report.addGroup(*expression);
  server().askedExpressions.clear();

  const auto opened = report.reread();
  // Opening a report must not wait for the server, so the question is put off until
  // CheckSQLExpressions, which asks once.
  CHECK(server().askedExpressions.empty());
  CHECK(opened->definition().CheckSQLExpressions() == error::sqlExpressionNotCompiled);
  CHECK(server().askedExpressions.size() == 1);
}

TEST_CASE_FIXTURE(OnServer,
                  "An expression that was right when it was stored keeps its type, as saved records do") {
  RDSQLExpressionFieldDefinition* expression = nullptr;
  must(report.fields().GetSQLExpressionField("Odd", expression));
  expression->SetExpressionText("Amount + (SELECT 1)");
  server().expressionType = Number;
  report.addGroup(report.addFormula("Twice", "{%Odd} * 2"));
  CHECK(expression->IsValid());

  server().askedExpressions.clear();
  // A new question would now give Int32s. The type stays Number because the expression was stored
  // as valid, so the check passes without asking.
  server().expressionType = Int32s;
  const auto opened = report.reread();
  CHECK(opened->definition().CheckSQLExpressions() == 0);
  CHECK(server().askedExpressions.empty());
  CHECK(opened->field("%Odd").GetValueType() == Number);
}

TEST_CASE("The editor finds its error among the causes") {
  const ErrorCode raised = RaiseSQLExpressionError(error::sqlExpressionNotParsed, 7, 3, 4);
  CHECK(QMSetError(error::sqlExpressionNotCompiled, raised) == error::sqlExpressionNotCompiled);
  const QMErrorInfoPtr chain = QMGetCurrentError();
  const SQLExpressionErrorInfo* found = FindSQLExpressionError(chain);
  // The pointer leads into the chain, so the chain must be held for as long as it is read.
  REQUIRE(found);
  CHECK(found->expression == 7);
  CHECK_FALSE(FindSQLExpressionError(found->cause()));
  ShowSQLExpressionErrors(chain, nullptr, 8);
  CHECK_FALSE(QMGetCurrentError());
}
