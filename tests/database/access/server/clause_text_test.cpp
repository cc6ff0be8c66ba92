/*
 * Exercises the functions that take SQL apart as text, with no database behind them. ApplyText
 * compares an edited statement with the generated one and leaves the user's additions in
 * SQLUserParts; renaming tables or columns alters those texts, and SQLComposeText puts them around
 * newly generated bodies. Much depends on quotes, comments and brackets, since a name or keyword
 * inside them can mean something else.
 */
#include "database/access/server/clause_text.h"

#include "database/access/server/query_text.h"

namespace vr {
namespace {

// Composed without any texts of the user's this reads SELECT a FROM t WHERE a > 5 ORDER BY a; the
// empty GROUP BY body drops that clause with its keyword.
const SQLGeneratedParts kGeneratedStatement{.structured = true,
                                            .select = "SELECT a",
                                            .from = {" FROM ", "t"},
                                            .where = {" WHERE ", "a > 5"},
                                            .groupBy = {" GROUP BY ", ""},
                                            .orderBy = {" ORDER BY ", "a"}};

}  // namespace

TEST_CASE("White space becomes blanks, except where it is quoted") {
  CHECK(SQLNormalizeWhiteSpace("  \tx") == "x");
  CHECK(SQLNormalizeWhiteSpace("  \tx", {.skipLeading = false}) == "   x");
  CHECK(SQLNormalizeWhiteSpace("x\r\n") == "x ");
  // The quoted line break survives, and b and c there stay small. The comment ends with its line,
  // so its apostrophe opens no quote and d counts again.
  CHECK(SQLNormalizeWhiteSpace("a\n'b\nc' -- it's\nd", {.keepCase = false}) == "A 'b\nc'  D");
}

TEST_CASE("A keyword counts only outside brackets, quotes and comments") {
  // The number is the offset of the keyword's first letter: (a WHERE b) fills 0 to 10, and the
  // WHERE behind it starts at 12. In an E string the backslash keeps the next quote from closing
  // it; in a plain string it does not. Between $a$ and $a$ the $$ is mere text, whereas $1 opens
  // nothing.
  const std::pair<const char*, size_t> cases[] = {
      {"a where b", 2},
      {"(a WHERE b) WHERE c", 12},
      {"(a WHERE b)", std::string::npos},
      {"' WHERE ' \" WHERE \"", std::string::npos},
      {"'it''s (' WHERE c", 10},
      {"/* ( */ WHERE c", 8},
      {R"(E'a''\' (' WHERE c)", 11},
      {R"(LIKE'\' WHERE c)", 8},  // This E belongs to a word.
      {"$a$ $$ ( $a$ WHERE c", 13},
      {"f($1,$2) WHERE c", 9},
      {"[ ( ] WHERE c", 6},
      {"ARRAY[(a[1])] WHERE c", 14},
      // Beside it no blanks are needed.
      {"f(a)WHERE(c)", 4},
      {"\"a\"where\"c\"", 3},
      {"a.where + wheres + nowhere", std::string::npos},
      {"a WHERE", std::string::npos},
  };
  for (const auto& [text, start] : cases) {
    const auto place = SQLFindClauseKeyword(text, "WHERE");
    CHECK_MESSAGE((place ? place->start : std::string::npos) == start, std::string(text));
  }
}

TEST_CASE("A table's new name stands wherever the old one stood before a column") {
  // The new name comes in quotes, with its own quotes doubled. Brackets around a name quote it,
  // but behind an array they hold a subscript, whose names are renamed too. Without a column
  // behind it, sales stays.
  const std::pair<const char*, const char*> cases[] = {
      {"sales.id + SALES . id", R"("my ""s""".id + "my ""s""" . id)"},
      {R"("sales"."id" || [sales].id)", R"("my ""s"""."id" || "my ""s""".id)"},
      {"(ARRAY[1, 2])[sales.id]", R"((ARRAY[1, 2])["my ""s""".id])"},
      {"'sales.id' || old_sales.id /* sales.id */", "'sales.id' || old_sales.id /* sales.id */"},
      {"main.sales.id + sales + id.sales", R"("my ""s""".id + sales + id.sales)"},  // An alias has no schema.
      {"-- all\n sales.id", "-- all\n \"my \"\"s\"\"\".id"},
  };
  for (const auto& [text, renamed] : cases) CHECK(SQLWithTableRenamed(text, "sales", "my \"s\"") == renamed);
}

TEST_CASE("An expression takes columns of a table also where the schema stands before that") {
  const auto hasNone = [](std::string_view) {
    return false;
  };
  const SQLNamedTable known[] = {{"sales", "sales", hasNone}, {"towns", "towns", hasNone}};
  // Of three parts the middle one is the table. The subselect's FROM supplies towns itself, so
  // only sales is needed from outside.
  const std::pair<const char*, std::vector<std::string>> cases[] = {
      {"main.towns.size * 2", {"towns"}},
      {"sales.towns.size", {"towns"}},  // The schema is called like a table.
      {"(SELECT max(main.towns.size) FROM main.towns) + main.sales.id", {"sales"}},
  };
  for (const auto& [text, tables] : cases) CHECK(SQLTablesNamedIn(text, known) == tables);
}

TEST_CASE("A table that gets the name of a subselect's own one is not hidden by that") {
  // Renaming sales to t alone would make t.id = sales.id compare a table with itself, so the names
  // change places: t becomes "sales" and sales becomes "t". A table without an alias gets one, as
  // shop.t does. Where sales does not occur, t stays.
  const std::pair<const char*, const char*> cases[] = {
      {"(SELECT max(t.n) FROM t WHERE t.id = sales.id)",
       R"((SELECT max("sales".n) FROM t "sales" WHERE "sales".id = "t".id))"},
      {"(SELECT 1 FROM towns AS t JOIN sales ON t.id = sales.id)",
       R"((SELECT 1 FROM towns AS "sales" JOIN sales "t" ON "sales".id = "t".id))"},
      {"sales.n > (SELECT avg(t.n) FROM (SELECT 1 AS n) t)",
       R"("t".n > (SELECT avg("sales".n) FROM (SELECT 1 AS n) "sales"))"},
      {"(SELECT 1 FROM (VALUES (1)) AS t(n) WHERE t.n = sales.n)",
       R"((SELECT 1 FROM (VALUES (1)) AS "sales"(n) WHERE "sales".n = "t".n))"},
      {"(SELECT 1 FROM f(1) t(n) WHERE t.n = sales.n)",
       R"((SELECT 1 FROM f(1) "sales"(n) WHERE "sales".n = "t".n))"},
      {"(SELECT max(t.n) FROM t)", "(SELECT max(t.n) FROM t)"},
      {"sales.n > (SELECT max(shop.t.n) FROM shop.t)",
       R"("t".n > (SELECT max("sales".n) FROM shop.t "sales"))"},
      {"(SELECT max(shop.sales.n) FROM shop.sales)", R"((SELECT max("t".n) FROM shop.sales "t"))"},
  };
  for (const auto& [text, renamed] : cases) CHECK(SQLWithTableRenamed(text, "sales", "t") == renamed);
}

TEST_CASE("A schema that is called like the table keeps its name") {
  // Names in a FROM list are tables, so sales before a dot is a schema there. The FROM in extract
  // and in IS DISTINCT FROM is followed by a value, and there it is the table.
  const std::pair<const char*, const char*> expressions[] = {
      {"sales.customers.id + sales.id", R"(sales.customers.id + "S".id)"},
      {"(SELECT max(sales.id) FROM sales.customers, sales.towns ORDER BY 1, sales.id)",
       R"((SELECT max("S".id) FROM sales.customers, sales.towns ORDER BY 1, "S".id))"},
      {"extract(year FROM sales.day)", R"(extract(year FROM "S".day))"},
      {"(SELECT 1 IS DISTINCT FROM sales.id)", R"((SELECT 1 IS DISTINCT FROM "S".id))"},
  };
  for (const auto& [text, renamed] : expressions) CHECK(SQLWithTableRenamed(text, "sales", "S") == renamed);

  // The generated table stands between these two texts. The bracket opened in the first closes in
  // the second, so the second must be read as a continuation: ON belongs to the bracketed join,
  // and behind it the list of tables goes on.
  SQLUserParts user{.from = {false, "sales.towns, (sales.streets JOIN ",
                             " ON f(1, sales.id) = 1), sales.customers c JOIN sales.x ON x.id = sales.id"},
                    .where = {false, "", " AND sales.id < 9"}};
  SQLRenameTable(user, "sales", "S");
  CHECK(user.from.before == "sales.towns, (sales.streets JOIN ");
  CHECK(user.from.after == R"( ON f(1, "S".id) = 1), sales.customers c JOIN sales.x ON x.id = "S".id)");
  CHECK(user.where.after == R"( AND "S".id < 9)");

  // LATERAL, ONLY and APPLY still have a table or function behind them, so sales is a schema
  // there; in the arguments, which are values, it is the table.
  const std::pair<const char*, const char*> joins[] = {
      {", LATERAL sales.lines(sales.id) l", R"(, LATERAL sales.lines("S".id) l)"},
      {" JOIN ONLY sales.towns t ON t.id = sales.id", R"( JOIN ONLY sales.towns t ON t.id = "S".id)"},
      {" CROSS APPLY sales.lines(sales.id) l", R"( CROSS APPLY sales.lines("S".id) l)"},
  };
  for (const auto& [text, renamed] : joins) {
    user.from.after = text;
    SQLRenameTable(user, "sales", "S");
    CHECK(user.from.after == renamed);
  }
}

TEST_CASE("A table gets its new alias also where the user has written it behind FROM") {
  // A table called sales without an alias gets "S" as its alias, while an alias sales is replaced.
  // In the last case the first sales already goes by s, so the one in the brackets is meant.
  const std::pair<const char*, const char*> clauses[] = {
      {"orders sales, towns", R"(orders "S", towns)"},
      {R"(main.orders AS "Sales" JOIN towns ON sales.id = towns.id)",
       R"(main.orders AS "S" JOIN towns ON "S".id = towns.id)"},
      {"main.sales LEFT JOIN towns t ON t.id = sales.id",
       R"(main.sales "S" LEFT JOIN towns t ON t.id = "S".id)"},
      {"(SELECT * FROM orders) sales", R"((SELECT * FROM orders) "S")"},
      {"sales s, (towns JOIN sales)", R"(sales s, (towns JOIN sales "S"))"},
  };
  for (const auto& [text, renamed] : clauses) {
    SQLUserParts user{.from = {true, text, ""}};
    SQLRenameTable(user, "sales", "S");
    CHECK(user.from.before == renamed);
  }
}

TEST_CASE("Columns get new names behind their table, and alone where nothing else can be meant") {
  // The flag allows a rename also where no table stands before the column; id lacks it and changes
  // only behind sales. As due and sent swap names, both must change in one pass, for one rename
  // after the other would give the same name twice.
  const SQLRenamedColumn columns[] = {{{"sales", "due", true}, "sent"}, {{"sales", "sent", true}, "due"},
                                      {{"sales", "id"}, "key"},         {{"sales", "day", true}, "date"},
                                      {{"sales", "time", true}, "at"},  {{"sales", "end", true}, "finish"}};
  // Position decides what a bare word is. It is no column as the unit in extract or dateadd,
  // behind an interval, as the type of a CAST, or left of => or :=. END closes its CASE although a
  // column is called end. In the subselect due may belong to blocked, so it stays.
  const std::pair<const char*, const char*> cases[] = {
      {R"(Sales.Due || "sales"."sent" || sales.id)", R"(Sales."sent" || "sales"."due" || sales."key")"},
      {"CASE WHEN due > sent THEN id ELSE towns.due END",
       R"(CASE WHEN "sent" > "due" THEN id ELSE towns.due END)"},
      {"extract(day FROM due) + day(sales.day)", R"(extract(day FROM "sent") + day(sales."date"))"},
      {R"(interval '1' due || CAST(due AS due) || "day")",
       R"(interval '1' due || CAST("sent" AS due) || "date")"},
      {"f(due => due, sent := 1)", R"(f(due => "sent", sent := 1))"},
      {"sent AT TIME ZONE 'UTC'", R"("due" AT TIME ZONE 'UTC')"},
      {"CASE WHEN f(1) THEN (2) END", "CASE WHEN f(1) THEN (2) END"},
      // Types and units of time may be columns too.
      {"time >= time '09:00' AND (day + 1 > 5 OR day IS NULL)",
       R"("at" >= time '09:00' AND ("date" + 1 > 5 OR "date" IS NULL))"},
      {"dateadd(day, -1, due)", R"(dateadd(day, -1, "sent"))"},
      {"sales.due IN (SELECT due FROM blocked)", R"(sales."sent" IN (SELECT due FROM blocked))"},
  };
  for (const auto& [text, renamed] : cases) CHECK(SQLWithColumnsRenamed(text, columns) == renamed);
}

TEST_CASE("What the user has written follows renamed columns, but a table's alias is none") {
  const SQLRenamedColumn columns[] = {{{"Region", "region", true}, "area"}};
  SQLUserParts user{.where = {false, "", " AND region = 'x'"}, .orderBy = {false, "", " DESC, region"}};
  SQLRenameColumns(user, columns);
  CHECK(user.where.after == R"( AND "area" = 'x')");
  CHECK(user.orderBy.after == R"( DESC, "area")");

  // Now FROM is the user's own and has a table called region. Only the column behind "Region" is
  // renamed; region alone stays, in WHERE too.
  user = {.from = {true, R"(region AS "Region", towns ON "Region".region = 1)", ""},
          .where = {false, "", " AND region = 'x'"}};
  SQLRenameColumns(user, columns);
  CHECK(user.from.before == R"(region AS "Region", towns ON "Region"."area" = 1)");
  CHECK(user.where.after == " AND region = 'x'");
}

TEST_CASE("A text is split at the first or the last occurrence of a key") {
  CHECK(SQLSplitAround("x k y k z", "k", SQLOccurrence::First).after == " y k z");
  CHECK(SQLSplitAround("x k y k z 'k' kk", "k", SQLOccurrence::Last).before == "x k y ");
  // An empty key is not found, and the whole text then goes into the first half.
  const SQLSplitText missing = SQLSplitAround("x", "", SQLOccurrence::Last);
  CHECK_FALSE(missing.found);
  CHECK(missing.before == "x");
}

TEST_CASE("An edited statement becomes the texts around its generated parts") {
  // Empty parts mean that nothing was edited: another selected column, letter case and a missing
  // ORDER BY do not count. In a > 50 the generated a > 5 is only the start of a longer number, so
  // the whole clause becomes the user's.
  const struct {
    const char* text;
    SQLUserParts parts;
  } cases[] = {
      {"SELECT a FROM t WHERE a > 5 ORDER BY a", {}},
      {"select b\nfrom t\nwhere a > 5", {}},
      {"SELECT a FROM t, u WHERE b AND a > 5 OR c ORDER BY b, a DESC",
       {.from = {false, "", ", u "},
        .where = {false, "b AND ", " OR c "},
        .orderBy = {false, "b, ", " DESC"}}},
      {"SELECT a FROM t WHERE a > 50 ORDER BY a", {.where = {true, "a > 50 "}}},
      {"SELECT a FROM u WHERE a > 5", {.from = {true, "u "}}},
      {"SELECT a FROM(t)WHERE(a > 5)ORDER\r\n  BY(a)",
       {.from = {false, "(", ")"}, .where = {false, "(", ")"}, .orderBy = {false, "(", ")"}}},
      {"SELECT a FROM t WHERE a > 5 AND b IN (SELECT c FROM u WHERE d ORDER BY c)",
       {.where = {false, "", " AND b IN (SELECT c FROM u WHERE d ORDER BY c)"}}},
  };
  for (const auto& c : cases) {
    INFO(std::string(c.text));
    SQLUserParts parts;
    const SQLQueryChange change = SQLQueryText(kGeneratedStatement, parts).ApplyText(c.text);
    CHECK(parts == c.parts);
    CHECK(change.changed == (c.parts != SQLUserParts()));
    CHECK(change.whereReplaced == c.parts.where.replaced);
  }
}

TEST_CASE("No clause of the report comes behind the end that the user gave the statement") {
  // A clause marked as replaced with no text stays out. That is how LIMIT or UNION at the end
  // keeps the report from adding WHERE or ORDER BY behind it later. In a subselect's brackets
  // LIMIT ends only that, so WHERE a > 7 may still follow.
  const struct {
    const char* text;
    SQLUserParts parts;
    const char* later;  // once the report has another selection, and no order
  } cases[] = {
      {"SELECT a FROM t LIMIT 5",
       {.from = {false, "", " LIMIT 5"}, .where = {true}, .orderBy = {true}},
       "SELECT a FROM t LIMIT 5"},
      {"SELECT a FROM t WHERE a > 5 union SELECT 1",
       {.where = {false, "", " union SELECT 1"}, .orderBy = {true}},
       "SELECT a FROM t WHERE a > 7 union SELECT 1"},
      {"SELECT a FROM t WHERE a > 5 ORDER BY a LIMIT 5",
       {.orderBy = {true, "a LIMIT 5"}},
       "SELECT a FROM t WHERE a > 7 ORDER BY a LIMIT 5"},
      {"SELECT a FROM t WHERE (a > 5) LIMIT 5",
       {.where = {false, "(", ") LIMIT 5"}, .orderBy = {true}},
       "SELECT a FROM t WHERE (a > 7) LIMIT 5"},
      {"SELECT a FROM t WHERE b IN (SELECT b FROM u WHERE a > 5 LIMIT 5)",
       {.where = {false, "b IN (SELECT b FROM u WHERE ", " LIMIT 5)"}},
       "SELECT a FROM t WHERE b IN (SELECT b FROM u WHERE a > 7 LIMIT 5)"},
      {"SELECT a FROM t UNION SELECT max(b) FROM u GROUP BY c",
       {.from = {false, "", " UNION SELECT max(b) FROM u GROUP BY c"}, .where = {true}, .orderBy = {true}},
       "SELECT a FROM t UNION SELECT max(b) FROM u GROUP BY c"},
      {"SELECT a FROM t, (SELECT b FROM u LIMIT 5) u",
       {.from = {false, "", ", (SELECT b FROM u LIMIT 5) u"}},
       "SELECT a FROM t, (SELECT b FROM u LIMIT 5) u WHERE a > 7"},
  };
  SQLGeneratedParts later = kGeneratedStatement;
  later.where.body = "a > 7";
  later.orderBy.body.clear();
  for (const auto& c : cases) {
    INFO(std::string(c.text));
    SQLUserParts parts;
    CHECK_FALSE(SQLQueryText(kGeneratedStatement, parts).ApplyText(c.text).whereReplaced);
    CHECK(parts == c.parts);
    CHECK(SQLComposeText(later, parts) == c.later);
  }
}

TEST_CASE("A statement that chooses or limits groups is refused, for the report groups by itself") {
  // The refusal quotes the statement from the offending word on; nullptr means accepted. A quoted
  // "limit" or t.window is a column, and HAVING in a subselect or grouping behind UNION does not
  // concern the statement's own groups.
  const std::pair<const char*, const char*> cases[] = {
      {"SELECT a FROM t GROUP BY a HAVING count(*) > 1 ORDER BY a", "\"HAVING count(*) > 1 ORDER BY a\""},
      {"SELECT a FROM t GROUP BY a ORDER BY a LIMIT 5", "\"LIMIT 5\""},
      {"SELECT a FROM t GROUP BY a, \"limit\", t.window ORDER BY a", nullptr},
      {"SELECT a FROM t WHERE a IN (SELECT a FROM t GROUP BY a HAVING count(*) > 1) LIMIT 5", nullptr},
      {"SELECT a FROM t UNION SELECT max(b) FROM u GROUP BY c", nullptr},
  };
  for (const auto& [text, refused] : cases) {
    CAPTURE(text);
    std::string refusal;
    CHECK(SQLOnlyStatementOf(text, refusal).has_value() == !refused);
    if (refused) CHECK(refusal.find(refused) != std::string::npos);
  }
}

TEST_CASE(
    "A condition of the user's stays his own, also if it contains a selection that the text did not show") {
  const std::pair<const char*, SQLUserParts::Clause> cases[] = {
      {"b OR a > 5", {true, "b OR a > 5"}},
      {"a > 5 AND b", {true, "a > 5 AND b"}},
      {"a > 5", {}},  // the statement as it was generated
  };
  for (const auto& [where, own] : cases) {
    // The text shown before had only b, so an a > 5 typed beside it is the user's, not the
    // generated condition. Typing exactly the generated statement gives the clause back to the
    // report.
    SQLUserParts parts{.where = {true, "b"}};
    SQLQueryText(kGeneratedStatement, parts).ApplyText(std::string("SELECT a FROM t WHERE ") + where);
    CHECK(parts.where == own);
  }
}

TEST_CASE("Only letter case outside quotes is no change, and ORDER BY may be kept") {
  SQLUserParts parts{.where = {false, "", " and b = 'x'"}};
  SQLQueryText text(kGeneratedStatement, parts, SQLQueryText::OrderBy::Kept);
  CHECK_FALSE(text.ApplyText("SELECT a FROM t WHERE a > 5 AND B = 'x' ORDER BY z").changed);
  CHECK_FALSE(parts.orderBy.IsEdited());
  CHECK(text.ApplyText("SELECT a FROM t WHERE a > 5 AND B = 'X'").changed);
  CHECK(text.ApplyText("SELECT a FROM t WHERE a > 5 AND  B = 'X'").changed);
}

TEST_CASE("The user's texts go around the generated bodies, also when those have gone") {
  SQLGeneratedParts generated = kGeneratedStatement;
  CHECK(SQLComposeText(generated, {.where = {true}}) == "SELECT a FROM t ORDER BY a");

  const SQLUserParts user{.where = {false, "", " AND b"}, .orderBy = {false, "b, ", " DESC, c"}};
  CHECK(SQLComposeText(generated, user) == "SELECT a FROM t WHERE a > 5 AND b ORDER BY b, a DESC, c");
  generated.where.body.clear();
  generated.orderBy.body.clear();
  // Without a generated condition 1 = 1 takes its place, so that AND b has something before it. In
  // ORDER BY the DESC meant for the missing column goes, and one comma of two, which leaves b, c.
  CHECK(SQLComposeText(generated, user) == "SELECT a FROM t WHERE 1 = 1 AND b ORDER BY b, c");
  generated.fullText = "CALL p";
  CHECK(SQLComposeText(generated, user) == "CALL p");
}

}  // namespace vr
