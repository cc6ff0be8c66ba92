// Evaluates a dozen typical formulas for a million records, against Lua doing the same: one call for each
// formula and record, with the fields as arguments, and the result read back.
#include <chrono>
#include <cmath>
#include <cstdio>
#include <lua.hpp>
#include <random>

#include "support/formula_host.h"

using namespace vr;

namespace {

// Runs the same dozen tasks through the formula evaluator and through Lua, and measures both over
// one shared set of records. For each task and round, main calls ours and peer, which set up a
// fresh host or Lua state and then hand timed a function that evaluates one record. Compiling and
// other preparation stay outside the clock. Besides the time, timed adds up the results, and the
// two sums must agree before the times count. The exit code is 0 when the sums agree and our total
// time is the smaller one.
constexpr size_t kRecords = 1'000'000;

// Fields are read in place through their offsets, so a record must not move while a run uses it.
// The text arrays hold the longest sample and its ending null: "Montgomery" takes 11 of 16 bytes.
struct Record {
  double price, quantity, total;  // scaled, as fields hold them
  int32_t ordered, shipped;
  char first[12], last[16], region[8];
};

// The name serves twice, as the field's name in the formula and as the parameter's name in Lua.
// The type tells the peer how to read the bytes at the offset.
struct Column {
  const char* name;
  FieldType type;
  size_t offset;
};
// Type and member must fit together: the peer reads four bytes for a Date, eight for a Currency or
// Number, and up to the null for a String.
constexpr Column kPrice{"price", FieldType::Currency, offsetof(Record, price)},
    kQuantity{"quantity", FieldType::Number, offsetof(Record, quantity)},
    kTotal{"total", FieldType::Currency, offsetof(Record, total)},
    kOrdered{"ordered", FieldType::Date, offsetof(Record, ordered)},
    kShipped{"shipped", FieldType::Date, offsetof(Record, shipped)},
    kFirst{"first", FieldType::String, offsetof(Record, first)},
    kLast{"last", FieldType::String, offsetof(Record, last)},
    kRegion{"region", FieldType::String, offsetof(Record, region)};

// The formula and the Lua text must give equal results for each record, or main stops at the
// differing sums.
struct Task {
  const char* name;
  std::vector<Column> columns;
  const char *formula, *lua;
};

// Some Lua texts follow the formula in detail. For ToText, "1234.50" has seven characters and
// becomes "1,234.50"; a single comma is put in, which is enough up to 999999.99. For the running
// total, sofar is a Lua global that lives as long as the state, so it starts anew with each run.
// The short loop gives 15 times the quantity.
std::vector<Task> tasks() {
  return {
      {"amount", {kPrice, kQuantity}, "{price} * {quantity} + 4.5", "return price * quantity + 4.5"},
      {"discount",
       {kPrice, kQuantity},
       "if {quantity} > 40 then {price} * 0.8 else if {quantity} > 10 then {price} * 0.9 else {price}",
       "if quantity > 40 then return price * 0.8 elseif quantity > 10 then return price * 0.9 end return "
       "price"},
      {"percentage", {kPrice, kTotal}, "{price} % {total}", "return 100 * price / total"},
      {"in a range", {kPrice}, "{price} in 100 to 500", "return price >= 100 and price <= 500"},
      {"select",
       {kQuantity},
       "select {quantity} case 1, 2: 'few' case 3 to 20: 'some' default: 'many'",
       "if quantity == 1 or quantity == 2 then return 'few' "
       "elseif quantity >= 3 and quantity <= 20 then return 'some' end return 'many'"},
      {"like", {kLast}, "{last} like 'M*er'", "return last:find('^M.*er$') ~= nil"},
      {"joined text",
       {kFirst, kLast, kRegion},
       "{last} + ', ' + {first} + ' (' + {region} + ')'",
       "return last .. ', ' .. first .. ' (' .. region .. ')'"},
      {"ToText",
       {kTotal},
       "ToText(ToNumber({total}), 2)",
       "local text = string.format('%.2f', total) "
       "if #text > 6 then return text:sub(1, -7) .. ',' .. text:sub(-6) end return text"},
      {"Left, UpperCase", {kLast}, "UpperCase(Left({last}, 3))", "return last:sub(1, 3):upper()"},
      {"DateDiff", {kOrdered, kShipped}, "DateDiff('d', {ordered}, {shipped})", "return shipped - ordered"},
      {"running total",
       {kPrice},
       "global currencyVar sofar; sofar := sofar + {price}",
       "sofar = (sofar or 0) + price return sofar"},
      {"short loop",
       {kQuantity},
       "local numberVar i; local numberVar n; for i := 1 to 5 do n := n + i * {quantity}; n",
       "local n = 0 for i = 1, 5 do n = n + i * quantity end return n"},
  };
}

std::vector<Record> records() {
  constexpr const char* kFirsts[] = {"Ana", "Bernhard", "Chloe", "Dmitri", "Eleonora", "Farid", "Gus"};
  constexpr const char* kLasts[] = {"Miller",     "Okafor", "Meyer", "Lindqvist",
                                    "Montgomery", "Tanaka", "Baker"};
  constexpr const char* kRegions[] = {"North", "South", "East", "West"};
  // The fixed seed gives the same records in each execution, so that times can be compared between
  // them.
  std::mt19937 random(1);
  std::vector<Record> all(kRecords);
  for (Record& record : all) {
    record.price = double(100 + random() % 99900);
    // Whole quantities from 1 to 60 reach each branch of the discount and select tasks, whose
    // limits lie at 2, 10, 20 and 40.
    record.quantity = FLValueScale(double(1 + random() % 60));
    // The total is at least the price, which is never zero, so the percentage never divides by
    // zero.
    record.total = record.price + double(random() % 9000000);
    record.ordered = QMDateToDayNumber(2000, 1, 1) + int32_t(random() % 700);
    // Shipped follows ordered by 0 to 29 days, so the difference of the dates is never negative.
    record.shipped = record.ordered + int32_t(random() % 30);
    std::strcpy(record.first, kFirsts[random() % std::size(kFirsts)]);
    std::strcpy(record.last, kLasts[random() % std::size(kLasts)]);
    std::strcpy(record.region, kRegions[random() % std::size(kRegions)]);
  }
  return all;
}

// The pointer leads into the record itself and holds only while the vector keeps its elements
// where they are.
const char* bytesOf(const Record& record, const Column& column) {
  return reinterpret_cast<const char*>(&record) + column.offset;
}

// Results are compared by their sum; a text counts as a number that depends on all its bytes.
double worth(std::string_view text) {
  // Remainders below 1000 keep the sum of a million texts under a thousand million, which a double
  // holds exactly. One text with another remainder then moves the sum by at least 1, far beyond
  // the tolerance in main.
  return double(std::hash<std::string_view>()(text) % 1000);
}

struct Run {
  double seconds, sum;
};

// Records go in order, on which the running total depends. The sum also keeps the evaluations from
// being optimized away.
Run timed(const std::vector<Record>& all, auto evaluate) {
  const auto start = std::chrono::steady_clock::now();
  double sum = 0;
  for (const Record& record : all) sum += evaluate(record);
  return {std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count(), sum};
}

Run ours(const Task& task, const std::vector<Record>& all) {
  TestHost host;
  std::vector<Ref<TestValue>> values;
  for (const Column& column : task.columns) {
    // The host's field and this vector share the value, so a later change of its bytes is what the
    // formula sees.
    values.push_back(makeRef<TestValue>());
    host.addField(column.name, column.type).values[TestField::Current] = {values.back()};
  }
  TestFormula& formula = host.addFormula(task.formula);
  // Compiled once, before the clock starts, as the Lua text is too.
  QMThrowError(formula.Compile());
  FLEvaluator& evaluator = host.GetEvaluatorHolder().GetEvaluator();
  return timed(all, [&](const Record& record) {
    // Moving to the next record only redirects pointers; no field is copied.
    for (size_t i = 0; i < values.size(); ++i) values[i]->bytes = bytesOf(record, task.columns[i]);
    if (auto e = evaluator.Evaluate(formula, true)) QMThrowError(e);
    const FLRunValue& result = formula.GetResult();
    // Each kind of result becomes a number as in the peer: texts by worth, booleans as 1 or 0, the
    // rest as their amount.
    if (result.is(FLRunKind::String)) return worth(result.text());
    return result.is(FLRunKind::Boolean) ? double(result.boolean()) : result.amount();
  });
}

Run peer(const Task& task, const std::vector<Record>& all) {
  const std::unique_ptr<lua_State, void (*)(lua_State*)> state(luaL_newstate(), lua_close);
  lua_State* lua = state.get();
  luaL_openlibs(lua);
  std::string names;
  // For the amount task the pieces join to "return function(price, quantity) return price *
  // quantity + 4.5 end".
  for (const Column& column : task.columns) names += (names.empty() ? "" : ", ") + std::string(column.name);
  // Running the chunk leaves the function it returns at index 1 of the stack, where it stays for
  // the whole run.
  if (luaL_dostring(lua, ("return function(" + names + ") " + task.lua + " end").c_str())) lua_error(lua);
  return timed(all, [&](const Record& record) {
    // lua_pcall takes the function and its arguments off the stack, so a copy is called and the
    // original remains for the next record.
    lua_pushvalue(lua, 1);
    for (const Column& column : task.columns) {
      const char* bytes = bytesOf(record, column);
      if (column.type == FieldType::String)
        lua_pushstring(lua, bytes);
      else if (column.type == FieldType::Date)
        lua_pushinteger(lua, valueAs<int32_t>(bytes));
      else
        lua_pushnumber(lua, valueAs<double>(bytes) / kNumberScale);
    }
    // No protected call surrounds this one, so lua_error ends in Lua's panic and aborts the
    // process.
    if (lua_pcall(lua, int(task.columns.size()), 1, 0)) lua_error(lua);
    const int type = lua_type(lua, -1);
    size_t size = 0;
    // Asked for strings alone, since lua_tolstring would turn a number on the stack into a text.
    const char* text = type == LUA_TSTRING ? lua_tolstring(lua, -1, &size) : nullptr;
    const double result = text                   ? worth({text, size})
                          : type == LUA_TBOOLEAN ? lua_toboolean(lua, -1)
                                                 : lua_tonumber(lua, -1);
    // Popped after worth has read the text, because Lua may free a string that is no longer on the
    // stack.
    lua_pop(lua, 1);
    return result;
  });
}

}  // namespace

int main() {
  // ToText has to write a point and a comma as the Lua text does, which is the way of en_US.
  setenv("LC_ALL", "en_US.UTF-8", 1);
  const std::vector<Record> all = records();
  constexpr int kRounds = 3;  // the best counts: other programs may be running
  double ourTotal = 0, peerTotal = 0;
  for (const Task& task : tasks()) {
    double ourTime = INFINITY, peerTime = INFINITY;
    for (int round = 0; round < kRounds; ++round) {
      const Run a = ours(task, all), b = peer(task, all);
      // The tolerance is relative and leaves room for rounding in long sums of doubles.
      if (std::abs(a.sum - b.sum) > 1e-11 * std::abs(b.sum)) {
        std::fprintf(stderr, "%s: the results differ: %.15g and %.15g\n", task.name, a.sum, b.sum);
        return 1;
      }
      ourTime = std::min(ourTime, a.seconds);
      peerTime = std::min(peerTime, b.seconds);
    }
    std::printf("  %-16s ours %.4f s, Lua %.4f s\n", task.name, ourTime, peerTime);
    // Tasks add their best seconds, so slow tasks weigh more in the ratio than quick ones.
    ourTotal += ourTime;
    peerTotal += peerTime;
  }
  // A ratio above 1 means that ours was faster.
  std::printf("bench formula ratio %.2f (ours %.4f s, Lua %.4f s)\n", peerTotal / ourTotal, ourTotal,
              peerTotal);
  return ourTotal < peerTotal ? 0 : 1;
}
