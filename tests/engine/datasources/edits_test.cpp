/*
 * Checks that a loaded report which is edited and read again shows the same as a new report with
 * the same design and edit. Tests keep one Orders that has been loaded and a fresh one that has
 * not seen the state before the edit, and compare what pages() makes of both. A row counter at the
 * database server, set to 0 before the edit, tells whether the saved records were enough. Formulas
 * with random numbers or counting variables tell whether values were computed again and for which
 * records. The tables hold edits as plain functions, so that the same one can be applied to both
 * reports.
 */
#include <set>

#include "orders.h"

using namespace vr;

namespace {

// O.City is not among these, so an edit that brings it in needs a column that the saved records
// lack.
constexpr const char* kColumns[] = {"O.Country", "O.Amount", "O.Shipped"};

// What the pages show: each record with its groups, and what an edit has added to the details.
std::string pages(Orders& orders) {
  // Only the details are looked at, and there only what is not a database field. What a test puts
  // into a footer stays out of the result.
  std::vector<RDFieldDefinition*> shown;
  for (const auto& object : orders.details().GetObjects())
    if (RDFieldDefinition* field = object->GetFieldDefinition(); !field->IsDatabaseField())
      shown.push_back(field);
  Ref<DSRecordReader> reader = orders.open();
  return Orders::walk(*reader, [&](DSRecordReader& r) {
    // Once for each record, and in their order, since a printed formula such as n := n + 1 moves
    // on with each evaluation. Record 6 that opens the report and shows 6 becomes 0(6/6.
    must(r.EvaluateSectionFormulas(orders.details()));
    std::string line = orders.marks(r);
    for (RDFieldDefinition* field : shown) line += "/" + Orders::text(r, *field);
    return line;
  });
}

// By the records' ids.
std::map<std::string, std::string> valuesOf(Orders& orders, RDFieldDefinition& field) {
  // The ids make the result independent of sorting and grouping, so values can be compared across
  // an edit that moves the records. Unlike pages(), this evaluates no section formulas, and the
  // tests use it for formulas of reading time.
  std::map<std::string, std::string> all;
  Orders::walk(*orders.open(), [&](DSRecordReader& r) {
    return all[Orders::text(r, orders.field("O.Id"))] = Orders::text(r, field);
  });
  return all;
}

// One row of a list whose edits pile up on the same report. The two flags are what the edit may
// cost on top of the rows before it, so moving a row can change what is right for it.
struct Edit {
  const char* name;
  void (*make)(Orders&);
  bool reads = false, evaluates = false;  // the database, the formulas of reading time
};
const Edit kEdits[] = {
    {"none",
     [](Orders&) {
     }},
    {"a print-time formula",
     [](Orders& o) {
       o.show(o.addFormula("Line", "WhilePrintingRecords; RecordNumber * 2"));
     }},
    {"a formula",
     [](Orders& o) {
       o.show(o.addFormula("Double", "{O.Amount} * 2"));
     }},
    {"a formula that counts",
     [](Orders& o) { o.show(o.addFormula("Arrival", "WhileReadingRecords; NumberVar seen := seen + 1")); },
     false, true},
    {"a sort",
     [](Orders& o) {
       o.definition().SetRecordSortField(
           0, std::make_unique<RDSortField>(&o.field("O.Amount"), vrDescendingOrder));
     }},
    {"no sort",
     [](Orders& o) {
       // Takes back the sort field of the row before, which must stand directly or somewhere above
       // this one.
       o.definition().RemoveRecordSortField(0);
     }},
    {"a group",
     [](Orders& o) {
       o.addGroup(o.field("O.Country"));
     }},
    {"a summary",
     [](Orders& o) {
       // Summarizes at level 1, the group by country that the row before has added.
       o.show(o.summary(o.field("O.Amount"), 1));
     }},
    {"a group in original order", [](Orders& o) { o.addGroup(o.field("O.Shipped"), 0, vrOriginalOrder); },
     false, true},
    {"a selection", [](Orders& o) { o.selectRecords("{O.Id} <> 3"); }, false, true},  // counted anew
    {"a group selection",
     [](Orders& o) {
       // Names the group by country in its condition and so depends on that row as well.
       o.selectGroups("Sum({O.Amount}, {O.Country}) > 2");
     }},
    {"a new column", [](Orders& o) { o.show("O.City"); }, true, true},
};

// Exports read all records first. Views and printers read what their pages ask for.
enum class ReadBy { Export, View };

// After load() all records are there. After prepare() the walk in pages() may still cause reading,
// so what an edit has cost can be judged only when the pages have been made.
ErrorCode prepare(Orders& orders, ReadBy reader) {
  return reader == ReadBy::Export ? orders.load() : orders.prepare();
}

}  // namespace

// The edits are applied one after the other to the same loaded report. For each, a fresh report
// receives the whole list up to that edit, and both must show the same pages.
TEST_CASE("After an edit the pages are those of a fresh reading, and cost no more than they must") {
  for (const ReadBy reader : {ReadBy::Export, ReadBy::View}) {
    CAPTURE(int(reader));
    Orders edited;
    // A random number for each record: evaluated again, it would differ. It stands in a footer
    // because the fresh report has no such formula, and pages() would show the difference if it
    // were in the details.
    RDFieldDefinition& ticket =
        edited.show(edited.addFormula("Ticket", "WhileReadingRecords; NumberVar t := Rnd(1) * 1000000"),
                    &edited.footer(0));
    for (const char* column : kColumns) edited.show(column);
    must(edited.load());
    for (const Edit& edit : kEdits) {
      CAPTURE(std::string(edit.name));
      uint32_t& rowsRead = edited.database().server().rowsRead;
      // Taken before the counter is cleared, so that reading caused by this walk is not charged to
      // the edit.
      const auto before = valuesOf(edited, ticket);
      rowsRead = 0;
      edit.make(edited);
      must(prepare(edited, reader));
      const std::string now = pages(edited);
      CHECK((rowsRead > 0) == edit.reads);
      const auto after = valuesOf(edited, ticket);
      // Both maps are sorted by id, as includes() needs. It holds when each pair that is left was
      // there before, so records may drop out, but a single new random number makes it false.
      CHECK(std::ranges::includes(before, after) != edit.evaluates);

      Orders fresh;
      for (const char* column : kColumns) fresh.show(column);
      // Replays the list from its start, as the edited report carries the earlier edits too. The
      // pointers can be compared because edit refers to an element of kEdits.
      for (const Edit* made = kEdits; made <= &edit; ++made) made->make(fresh);
      CHECK(now == pages(fresh));
    }
  }
}

// One report goes through the selections in turn, some of them narrower and some wider than the
// last. With ids 2, 4 and 6 selected the counts must be 1, 2 and 3; counting the others as well
// would give 2, 4 and 6.
TEST_CASE("Formulas count only selected records in their variables, whichever selection came before") {
  Orders orders;
  // ToText without decimals and thousands separators gives the same text as std::to_string()
  // below.
  RDFieldDefinition& count = orders.show(
      orders.addFormula("Count", "WhileReadingRecords; NumberVar n; n := n + 1; ToText (n, 0, '')"));
  // Names the variable that the last selection sets, so that this selection has a variable which
  // the pages show.
  orders.show(orders.addFormula("Title", "WhilePrintingRecords; StringVar title"));
  for (const char* selection : {"{O.Id} mod 2 = 0", "{O.Id} > 2", "", "{O.Id} <> 3", "{O.Id} mod 2 = 0",
                                "StringVar title := 'Odd'; {O.Id} mod 2 = 1"}) {
    CAPTURE(std::string(selection));
    orders.selectRecords(selection);
    must(orders.load());
    std::set<std::string> counted, expected;
    for (const auto& [id, number] : valuesOf(orders, count)) counted.insert(number);
    for (size_t n = 1; n <= counted.size(); ++n) expected.insert(std::to_string(n));
    // Two empty sets would be equal as well, so the comparison proves something only when there
    // are several numbers.
    CHECK(counted.size() > 1);
    CHECK(counted == expected);
  }
}

// The random number uses no variable, while another formula sets one that is printed. That formula
// must not cause the random number to be evaluated again when record 3 is deselected.
TEST_CASE(
    "Another selection evaluates no formula again that rests on no variable, whatever others have set") {
  Orders edited, fresh;
  RDFieldDefinition& ticket =
      edited.show(edited.addFormula("Ticket", "WhileReadingRecords; Rnd * 1000000"), &edited.footer(0));
  for (Orders* orders : {&edited, &fresh}) {
    // Share is not shown anywhere. It is evaluated only because Shown names it in EvaluateAfter.
    orders->addFormula("Share", "NumberVar share := 3");
    orders->show(
        orders->addFormula("Shown", "WhilePrintingRecords; EvaluateAfter ({@Share}); NumberVar share"));
  }
  must(edited.load());
  const auto before = valuesOf(edited, ticket);
  for (Orders* orders : {&edited, &fresh}) orders->selectRecords("{O.Id} <> 3");
  must(edited.load());
  // Record 3 is missing afterwards, so the old values must include the new ones rather than equal
  // them.
  CHECK(std::ranges::includes(before, valuesOf(edited, ticket)));
  CHECK(pages(edited) == pages(fresh));
}

// Counting all records selects those with 3 and 6. If only these two were counted again after the
// edit, they would get 1 and 2, and the selection would leave nothing.
TEST_CASE("After an edit formulas still count the records that a selection by their count leaves out") {
  Orders orders;
  orders.show(orders.addFormula("Count", "WhileReadingRecords; NumberVar n; n := n + 1"));
  orders.selectRecords("{@Count} mod 3 = 0");
  must(orders.load());
  // Sorting by the negative id upwards puts record 6 before record 3, and each must keep its
  // count.
  orders.definition().SetRecordSortField(
      0, std::make_unique<RDSortField>(&orders.addFormula("Last", "-{O.Id}"), vrAscendingOrder));
  must(orders.load());
  CHECK(pages(orders) == "0(6/6 3)0/3");
}

// The selection raises n for each record it tests, also for those it leaves out. These are no
// longer there after the first reading, so n can be had again only from the database, which is
// worth its price only where Shown names n.
TEST_CASE("What a selection counts by itself is read anew after an edit only where a formula shows it") {
  const struct {
    const char* formula;
    bool reads;
  } cases[] = {
      {"WhileReadingRecords; NumberVar n", true},
      {"WhilePrintingRecords; NumberVar n", true},
      {"{O.Id} * 2", false},
  };
  for (const auto& c : cases) {
    CAPTURE(std::string(c.formula));
    const auto design = [&](Orders& orders) {
      orders.show(orders.addFormula("Shown", c.formula));
      // Makes the amounts part of the first reading. The group by Double then needs no new column,
      // and rows are read only on account of n.
      orders.show("O.Amount");
      orders.selectRecords("NumberVar n := n + 1; n mod 3 = 0");
    };
    const auto edit = [](Orders& orders) {
      orders.addGroup(orders.addFormula("Double", "{O.Amount} * 2"));
    };
    Orders orders, fresh;
    design(orders);
    must(orders.load());
    uint32_t& rowsRead = orders.database().server().rowsRead;
    rowsRead = 0;
    edit(orders);
    must(orders.load());
    // The fresh report gets design and edit before its first reading, so no earlier state can
    // leave a trace in it.
    design(fresh);
    edit(fresh);
    CHECK(pages(orders) == pages(fresh));
    CHECK((rowsRead > 0) == c.reads);
  }
}

// Both selections pass all records but leave something in n: a count, or 3. The first change keeps
// the selection and adds a group. The other two remove the statement that sets n, and then the old
// value must not show up in either kind of formula.
TEST_CASE("What a selection that leaves out nothing has counted follows each edit") {
  constexpr void (*kChanges[])(Orders&) = {
      [](Orders& o) { o.addGroup(o.addFormula("Is near", "{O.Country} = 'Chile'")); },
      [](Orders& o) { o.selectRecords("{O.Id} > 2"); },
      [](Orders& o) { o.selectRecords(""); },
  };
  for (const char* selection : {"NumberVar n := n + 1; {O.Id} > 0", "NumberVar n := 3; {O.Id} > 0"})
    for (const char* shown : {"WhilePrintingRecords; NumberVar n", "WhileReadingRecords; NumberVar n"})
      for (size_t i = 0; i < std::size(kChanges); ++i) {
        CAPTURE(std::string(selection));
        CAPTURE(std::string(shown));
        CAPTURE(i);
        Orders edited, fresh;
        for (Orders* orders : {&edited, &fresh}) {
          orders->show("O.Country");
          orders->show(orders->addFormula("Shown", shown));
          orders->selectRecords(selection);
          // Only the edited report is read before the change. For the fresh one, the load below is
          // the first.
          if (orders == &edited) must(edited.load());
          kChanges[i](*orders);
          must(orders->load());
        }
        CHECK(pages(edited) == pages(fresh));
      }
}

// The group depends on a count that depends on the selection. With all records, record 4 is
// counted fourth and goes to team 0. Without record 3 it is counted third and goes to team 1, so
// keeping the old groups would be wrong.
TEST_CASE("Groups by what formulas count are those of the records that are selected now") {
  const auto design = [](Orders& orders) {
    orders.addFormula("Count", "WhileReadingRecords; NumberVar n; n := n + 1");
    orders.addGroup(orders.addFormula("Team", "{@Count} mod 2"));
    orders.show("O.Id");
    orders.showTotal(1);
  };
  Orders orders;
  design(orders);
  // The last selection is the first one again, so the report must also find its way back.
  for (const char* selection : {"", "{O.Id} <> 3", "{O.Id} > 2", ""}) {
    CAPTURE(std::string(selection));
    orders.selectRecords(selection);
    must(orders.load());
    Orders fresh;
    design(fresh);
    fresh.selectRecords(selection);
    CHECK(pages(orders) == pages(fresh));
  }
}

// Each of the three edits is combined with each of the two ways to count. None of the edits
// touches the selection, so records 3 and 6 must stay and keep the numbers 3 and 6.
TEST_CASE("A report that selects by what a formula counts shows the same numbers after an edit") {
  const Edit edits[] = {
      {"a group by a formula",
       [](Orders& o) {
         o.addGroup(o.addFormula("Double", "{O.Amount} * 2"));
       }},
      {"a group in original order",
       [](Orders& o) {
         o.addGroup(o.field("O.Shipped"), 0, vrOriginalOrder);
       }},
      {"other letter case",
       [](Orders& o) {
         o.definition().SetCaseInsensitiveCompare(!o.definition().IsCaseInsensitiveCompare());
       }},
  };
  // In the second pair the formula runs before the selection has set last for the same record. At
  // record 6 it finds 5 from the record before and gives 6. Run over records 3 and 6 alone, it
  // would find 3 there and give 4.
  const struct {
    const char *formula, *selection;
  } counts[] = {
      {"WhileReadingRecords; NumberVar n := n + 1", "{@Count} mod 3 = 0"},
      {"WhileReadingRecords; NumberVar last; last + 1", "NumberVar last := {O.Id}; last mod 3 = 0"},
  };
  for (size_t i = 0; i < std::size(edits) * std::size(counts); ++i) {
    // The quotient chooses the edit and the remainder the way to count: 3 is the second edit with
    // the second pair.
    const Edit& edit = edits[i / std::size(counts)];
    const auto& [formula, selection] = counts[i % std::size(counts)];
    CAPTURE(std::string(edit.name));
    CAPTURE(std::string(selection));
    Orders orders;
    for (const char* column : {"O.Amount", "O.Shipped"}) orders.show(column);
    RDFieldDefinition& count = orders.show(orders.addFormula("Count", formula));
    orders.addGroup(orders.addFormula("Is near", "{O.Country} = 'Chile'"));
    orders.selectRecords(selection);
    must(orders.load());
    const auto counted = valuesOf(orders, count);
    CHECK(counted == std::map<std::string, std::string>{{"3", "3"}, {"6", "6"}});
    edit.make(orders);
    must(orders.load());
    CHECK(valuesOf(orders, count) == counted);
  }
}

// Each of the three selections passes ids 4 to 7: twice the id above 6, the id itself above 3, or
// the id above a constant 3. Their variables do not carry anything from one record to the next, so
// the saved records are enough to go on with.
TEST_CASE(
    "A selection with a variable that each record sets anew counts nothing, and needs no other records") {
  for (const char* selection : {"{@Double} > 6", "NumberVar x := {O.Id}; x > 3", "{O.Id} > {@Least}"}) {
    CAPTURE(std::string(selection));
    Orders orders;
    // It gives the same variable a value of its own.
    orders.show(orders.addFormula("Double", "WhileReadingRecords; NumberVar x := {O.Id} * 2"));
    orders.addFormula("Least", "BeforeReadingRecords; NumberVar least := 3");
    orders.show("O.Amount");
    RDFieldDefinition& count =
        orders.show(orders.addFormula("Count", "WhileReadingRecords; NumberVar n := n + 1"));
    orders.selectRecords(selection);
    must(orders.load());
    // The count starts at 1 with record 4, so the three records left out have not moved it.
    const std::map<std::string, std::string> counted = {{"4", "1"}, {"5", "2"}, {"6", "3"}, {"7", "4"}};
    CHECK(valuesOf(orders, count) == counted);
    uint32_t& rowsRead = orders.database().server().rowsRead;
    rowsRead = 0;
    orders.addGroup(orders.addFormula("Half", "{O.Amount} / 2"));
    must(orders.load());
    CHECK(rowsRead == 0);
    std::set<std::string> numbers;  // in the order of the groups or that of the database
    for (const auto& [id, number] : valuesOf(orders, count)) numbers.insert(number);
    CHECK(numbers == std::set<std::string>{"1", "2", "3", "4"});
    // Record 5 drops out here and comes back below. The counter still runs from before the group
    // was added, so the last check covers both steps.
    orders.selectRecords(std::string(selection) + " and {O.Id} <> 5");
    must(orders.load());
    CHECK(valuesOf(orders, count).size() == 3);
    orders.selectRecords(selection);
    must(orders.load());
    CHECK(valuesOf(orders, count).size() == 4);
    // Where the selection is a bare expression, the added condition is recognized as a narrowing,
    // and record 5 is still among the saved records. Where statements come first, the database is
    // asked.
    const bool hasStatements = selection[0] != '{';  // Their conditions are not told apart.
    CHECK((rowsRead > 0) == hasStatements);
  }
}

namespace {

// Changes the formula in place, so groups, totals and sort fields that refer to it stay as they
// are. The name needs its leading @ and must belong to a formula, since the cast does not check
// it.
void setFormula(Orders& o, std::string_view name, std::string text) {
  static_cast<RDFormulaFieldDefinition&>(o.field(name)).SetFormulaText(std::move(text));
  o.document().SetModified(true);
}

// Sets the second condition that applies along with the record selection, whose own text stays
// untouched.
void selectBeside(Orders& o, std::string condition) {
  must(o.definition().SetSelectionFormula(*o.definition().GetSupplementarySelectionFormula(),
                                          std::move(condition), FLSyntax::Vantrel));
}

// Changes what the outermost group goes by and keeps the group itself, so one must have been added
// before.
void regroup(Orders& o, const RDGroupOptions& options) {
  o.definition().GetGroupAreaPair(0)->SetGroupCondition(options);
  o.document().SetModified(true);
}

// Talca becomes South and Jomala becomes North. Other cities, such as Arica, get groups of their
// own or lose their records, depending on others.
void nameGroups(Orders& o, OthersMode others) {
  const RDValueRangeList named{{{"South", "{O.City} = 'Talca'"}, {"North", "{O.City} = 'Jomala'"}}, others};
  RDGroupOptions options(&o.field("O.City"), 0, vrSpecifiedOrder);
  options.SetSpecifiedGroups(&named);
  regroup(o, options);
}

// Each record has its own multiple of what is set before reading, and their sum is shown.
RDFormulaFieldDefinition& shareVariable(Orders& o) {
  // With 5, record 3 has 15 and the sum over ids 1 to 7 is 140. The formula for each record is
  // returned so that callers can also sort, group or select by it.
  o.show(o.addFormula("Rate", "BeforeReadingRecords; NumberVar share := 5"));
  RDFormulaFieldDefinition& read =
      o.addFormula("Read", "WhileReadingRecords; NumberVar share; share * {O.Id}");
  o.show(o.summary(read, 0));
  return read;
}

// With 5 this passes ids 3 to 7. With 3 record 3 has only 9 and drops out, and with 8 record 2 has
// 16 and comes in.
void selectBySharedVariable(Orders& o) {
  shareVariable(o);
  o.selectRecords("{@Read} > 10");
}

// From here on 'chile' no longer equals 'Chile'.
void countLetterCase(Orders& o) {
  o.definition().SetCaseInsensitiveCompare(false);
  o.document().SetModified(true);
}

// Here each row has reports of its own. The design is applied to both, then the edit to one that
// has been read and to one that may not have been. An edit must change what pages() shows, or the
// test fails.
struct SecondThought {
  const char* name;
  void (*design)(Orders&);
  void (*edit)(Orders&);
};
const SecondThought kSecondThoughts[] = {
    {"a constant that is known before reading",
     [](Orders& o) { o.show(o.addFormula("Rate", "BeforeReadingRecords; 5")); },
     [](Orders& o) {
       setFormula(o, "@Rate", "BeforeReadingRecords; 7");
     }},
    {"a variable that is set before reading",
     [](Orders& o) { o.show(o.addFormula("Rate", "BeforeReadingRecords; NumberVar share := 5")); },
     [](Orders& o) {
       setFormula(o, "@Rate", "BeforeReadingRecords; NumberVar share := 7");
     }},
    {"a variable that is set before reading, and printed",
     [](Orders& o) {
       o.show(o.addFormula("Rate", "BeforeReadingRecords; NumberVar share := 5"));
       o.show(o.addFormula("Printed", "WhilePrintingRecords; NumberVar share; share * 2"));
     },
     [](Orders& o) {
       // The printed value goes from 10 to 14, although the formula that prints it is unchanged.
       setFormula(o, "@Rate", "BeforeReadingRecords; NumberVar share := 7");
     }},
    {"a variable that is set before reading, and read with each record",
     [](Orders& o) {
       o.show(o.addFormula("Rate", "BeforeReadingRecords; NumberVar share := 5"));
       o.show(o.addFormula("Read", "WhileReadingRecords; NumberVar share; share * {O.Id}"));
     },
     [](Orders& o) {
       setFormula(o, "@Rate", "BeforeReadingRecords; NumberVar share := 7");
     }},
    {"a variable that is set before reading, and summed with each record",
     [](Orders& o) { shareVariable(o); },
     [](Orders& o) {
       setFormula(o, "@Rate", "BeforeReadingRecords; NumberVar share := 7");
     }},
    {"a variable that is set before reading, and sorts",
     [](Orders& o) {
       o.definition().SetRecordSortField(0,
                                         std::make_unique<RDSortField>(&shareVariable(o), vrDescendingOrder));
     },
     [](Orders& o) {
       // The products become -1 to -7, so sorting them downwards turns the order of the records
       // round.
       setFormula(o, "@Rate", "BeforeReadingRecords; NumberVar share := -1");
     }},
    {"a variable that is set before reading, and groups", [](Orders& o) { o.addGroup(shareVariable(o)); },
     [](Orders& o) {
       // The products were all different and made a group for each record. Now each is 0, and one
       // group remains.
       setFormula(o, "@Rate", "BeforeReadingRecords; NumberVar share := 0");
     }},
    {"a variable that is set before reading, and selects by another formula", selectBySharedVariable,
     [](Orders& o) {
       setFormula(o, "@Rate", "BeforeReadingRecords; NumberVar share := 3");
     }},
    {"a variable that is set before reading, and selects more by another formula", selectBySharedVariable,
     [](Orders& o) {
       // Record 2 was left out with 10 and is now wanted with 16, so the saved records are not
       // enough.
       setFormula(o, "@Rate", "BeforeReadingRecords; NumberVar share := 8");
     }},
    {"a variable that is set before reading, and selects beside the selection",
     [](Orders& o) {
       shareVariable(o);
       selectBeside(o, "{@Read} > 10");
     },
     [](Orders& o) {
       setFormula(o, "@Rate", "BeforeReadingRecords; NumberVar share := 3");
     }},
    {"a variable that is set now, and selects",
     [](Orders& o) {
       o.show(o.addFormula("Rate", "BeforeReadingRecords; 5"));
       // Nothing sets share in this design, so it is 0 and all ids pass. After the edit only 6 and
       // 7 do.
       o.selectRecords("WhileReadingRecords; NumberVar share; {O.Id} > share");
     },
     [](Orders& o) {
       setFormula(o, "@Rate", "BeforeReadingRecords; NumberVar share := 5");
     }},
    {"a constant beside a variable that is set before reading",
     [](Orders& o) {
       o.show(o.addFormula("Rate", "{O.Id}"));
       o.show(o.addFormula("Runs", "NumberVar runs := runs + 1"));
     },
     [](Orders& o) {
       // The edit concerns Rate alone, but Runs beside it counts in a variable and must show the
       // same numbers as in a fresh report.
       setFormula(o, "@Rate", "5");
     }},
    {"a variable that nothing before the pages sets any more",
     [](Orders& o) {
       o.show(o.addFormula("Rate", "NumberVar share := 5"));
       o.show(o.addFormula("Printed", "WhilePrintingRecords; NumberVar share; share * 2"));
     },
     [](Orders& o) {
       // Nobody sets share any more, so Printed must fall from 10 to 0 instead of keeping the old
       // value.
       setFormula(o, "@Rate", "{O.Id}");
     }},
    {"a variable of reading time that pages begin to use",
     [](Orders& o) {
       o.show(o.addFormula("Arrival", "WhileReadingRecords; NumberVar seen := seen + 1"));
       o.show(o.addFormula("Printed", "WhilePrintingRecords; 5"));
     },
     [](Orders& o) {
       // Until now no printed formula named seen, so the pages had no need of what reading left in
       // it.
       setFormula(o, "@Printed", "WhilePrintingRecords; NumberVar seen; seen * 2");
     }},
    {"a faulty formula, and the only total of it",
     [](Orders& o) {
       o.addFormula("Twice", "{O.Id} * 2");
       o.show(o.addFormula("Total", "Sum ({@Twice})"));
     },
     [](Orders& o) {
       // This text does not compile. Total gives up its reference in the next line, and after that
       // nothing on the pages needs Twice, so both reports must load without an error.
       setFormula(o, "@Twice", "{O.Id} *");
       setFormula(o, "@Total", "5");
     }},
    {"a variable that is no longer set", [](Orders& o) { shareVariable(o); },
     [](Orders& o) {
       // Without the assignment share is 0, and the sum falls from 140 to 0.
       setFormula(o, "@Rate", "BeforeReadingRecords; 5");
     }},
    {"a formula that is wanted of the record before",
     [](Orders& o) { o.show(o.addFormula("Net", "{O.Id} * 2")); },
     [](Orders& o) {
       // The pages now need Net of the neighbouring record too: record 2 shows 2, the value of
       // record 1.
       o.show(o.addFormula("Before", "if OnFirstRecord then 0 else Previous({@Net})"));
     }},
    {"a formula of each record",
     [](Orders& o) { o.show(o.addFormula("Twice", "WhileReadingRecords; {O.Id} * 2")); },
     [](Orders& o) {
       setFormula(o, "@Twice", "WhileReadingRecords; {O.Id} * 3");
     }},
    {"a formula that is summed", [](Orders& o) { o.show(o.summary(o.addFormula("Twice", "{O.Id} * 2"), 0)); },
     [](Orders& o) {
       setFormula(o, "@Twice", "{O.Id} * 3");
     }},
    {"a formula that sorts",
     [](Orders& o) {
       o.definition().SetRecordSortField(
           0, std::make_unique<RDSortField>(&o.addFormula("Key", "{O.Id}"), vrDescendingOrder));
     },
     [](Orders& o) {
       // The sort stays descending, but its key changes sign, so record 1 comes first instead of
       // record 7.
       setFormula(o, "@Key", "-{O.Id}");
     }},
    {"a formula that groups", [](Orders& o) { o.addGroup(o.addFormula("Key", "{O.Id} mod 2")); },
     [](Orders& o) {
       setFormula(o, "@Key", "{O.Id} mod 3");
     }},
    {"a formula that names the parents of a hierarchy",
     [](Orders& o) {
       RDGroupOptions options(&o.field("O.Id"));
       options.hierarchical = true;
       options.SetInstanceIdField(&o.field("O.Id"));
       // Ids 3 to 5 have parent 1, and 6 and 7 have parent 2. With the division by 2 the parents
       // of 2 and 3 become 1, those of 4 and 5 become 2, and those of 6 and 7 become 3.
       options.SetParentIdField(&o.addFormula("Parent", "Int ({O.Id} / 3)"));
       o.addGroup(o.field("O.Id")).SetGroupCondition(options);
     },
     [](Orders& o) {
       setFormula(o, "@Parent", "Int ({O.Id} / 2)");
     }},
    {"a formula that selects",
     [](Orders& o) {
       o.addFormula("Least", "3");
       o.selectRecords("{O.Id} >= {@Least}");
     },
     [](Orders& o) {
       setFormula(o, "@Least", "5");
     }},
    {"a formula that selects more",
     [](Orders& o) {
       o.addFormula("Least", "5");
       o.selectRecords("{O.Id} >= {@Least}");
     },
     [](Orders& o) {
       setFormula(o, "@Least", "6");
     }},
    {"a formula of the supplementary selection",
     [](Orders& o) {
       o.addFormula("Least", "3");
       selectBeside(o, "{O.Id} >= {@Least}");
     },
     [](Orders& o) {
       setFormula(o, "@Least", "5");
     }},
    {"a formula deep under the supplementary selection",
     [](Orders& o) {
       o.addFormula("Inner", "{O.Id}");
       o.addFormula("Outer", "{@Inner} * 10");
       selectBeside(o, "{@Outer} > 20");
     },
     [](Orders& o) {
       // Two formulas below the condition: Outer passed ids 3 to 7, and now record 3 has only 20
       // and drops out.
       setFormula(o, "@Inner", "{O.Id} - 1");
     }},
    {"the letter case of the supplementary selection",
     [](Orders& o) { selectBeside(o, "{O.Country} in ['chile', 'Peru']"); }, countLetterCase},
    {"the letter case in a formula that is totalled",
     [](Orders& o) {
       // Chile's ids 1, 3, 4 and 7 add up to 15 while letter case is ignored. Once it counts, the
       // sum is 0.
       o.show(o.summary(o.addFormula("South", "If {O.Country} = 'chile' Then {O.Id} Else 0"), 0));
     },
     countLetterCase},
    {"the letter case in a formula that the selection uses",
     [](Orders& o) {
       o.addFormula("South", "{O.Country} = 'chile'");
       // Record 1 passes in either case, so the pages do not become empty when the comparison with
       // 'chile' fails.
       o.selectRecords("{@South} or {O.Id} = 1");
     },
     countLetterCase},
    {"a formula that selects groups",
     [](Orders& o) {
       o.addGroup(o.field("O.Country"));
       o.addFormula("Least", "3");
       o.selectGroups("Sum({O.Id}, {O.Country}) > {@Least}");
     },
     [](Orders& o) {
       // The ids add up to 6 in Åland, 15 in Chile and 7 in Peru. All three exceed 3, but Åland
       // does not exceed 6.
       setFormula(o, "@Least", "6");
     }},
    {"a printed formula",
     [](Orders& o) { o.show(o.addFormula("Line", "WhilePrintingRecords; NumberVar n := n + 1")); },
     [](Orders& o) {
       setFormula(o, "@Line", "WhilePrintingRecords; NumberVar n := n + 2");
     }},
    {"a formula under another one",
     [](Orders& o) {
       o.addFormula("Inner", "{O.Id}");
       o.show(o.addFormula("Outer", "WhileReadingRecords; {@Inner} * 10"));
     },
     [](Orders& o) {
       setFormula(o, "@Inner", "{O.Id} + 1");
     }},
    {"the order of a group", [](Orders& o) { o.addGroup(o.field("O.Country")); },
     [](Orders& o) {
       regroup(o, RDGroupOptions(&o.field("O.Country"), 0, vrDescendingOrder));
     }},
    {"a group in original order, sorted now",
     [](Orders& o) { o.addGroup(o.field("O.City"), 0, vrOriginalOrder); },
     [](Orders& o) {
       // In original order the city of record 6 came last, as it turns up last in the data. Sorted
       // by name it is second, behind Arica.
       regroup(o, RDGroupOptions(&o.field("O.City")));
     }},
    {"a group in specified order that takes its others back",
     [](Orders& o) {
       o.addGroup(o.field("O.City"));
       nameGroups(o, OthersMode::Discarded);
     },
     [](Orders& o) {
       // The records that were discarded at the first reading have to appear again, each in the
       // group of its city.
       nameGroups(o, OthersMode::OwnGroups);
     }},
    {"a group in specified order that discards its others",
     [](Orders& o) {
       o.addGroup(o.field("O.City"));
       nameGroups(o, OthersMode::OwnGroups);
     },
     [](Orders& o) {
       nameGroups(o, OthersMode::Discarded);
     }},
    {"a group in specified order that is sorted now",
     [](Orders& o) {
       o.addGroup(o.field("O.City"));
       nameGroups(o, OthersMode::Discarded);
     },
     [](Orders& o) {
       regroup(o, RDGroupOptions(&o.field("O.City")));
     }},
    {"a group in specified order that was sorted for a while",
     [](Orders& o) {
       o.addGroup(o.field("O.City"));
       nameGroups(o, OthersMode::Discarded);
       // Part of the design and therefore done for the fresh report too. It leaves saved records
       // from the specified order before the group is sorted, and the edit then returns to that
       // order.
       must(o.load());
       regroup(o, RDGroupOptions(&o.field("O.City")));
     },
     [](Orders& o) {
       nameGroups(o, OthersMode::Discarded);
     }},
    {"a group by a formula that was one by a new column for a while",
     [](Orders& o) {
       o.addGroup(o.addFormula("Land", "{O.Country}"));
       must(o.load());
       // O.City is not among the shown columns, so this step asks for a new one. The edit returns
       // to the formula, whose values must again decide the groups.
       regroup(o, RDGroupOptions(&o.field("O.City")));
     },
     [](Orders& o) {
       regroup(o, RDGroupOptions(&o.field("@Land")));
     }},
    {"a group by the top values",
     [](Orders& o) {
       o.addGroup(o.field("O.City"));
       o.definition().SetGroupSortField(0, std::make_unique<RDSortField>(&o.showTotal(1), vrDescendingOrder));
     },
     [](Orders& o) {
       RDGroupOptions options(&o.field("O.City"));
       options.SetTopOrBottomN(1, true);
       regroup(o, options);
     }},
    {"the direction of the top values",
     [](Orders& o) {
       o.addGroup(o.field("O.City"));
       o.definition().SetGroupSortField(0, std::make_unique<RDSortField>(&o.showTotal(1), vrDescendingOrder));
     },
     [](Orders& o) {
       // The edit cannot capture the total, so it takes it from the sort field that is there, and
       // does so before that field is replaced. The cities with 50, 14, 10 and 2 then come in the
       // reverse order.
       RDFieldDefinition* total = o.definition().GetGroupSortFields()[0]->GetField();
       o.definition().SetGroupSortField(0, std::make_unique<RDSortField>(total, vrAscendingOrder));
     }},
};

}  // namespace

// Runs each row for both ways of reading, with new reports each time, so the rows do not depend on
// one another.
TEST_CASE("What is edited is new wherever it counts") {
  for (const SecondThought& thought : kSecondThoughts)
    for (const ReadBy reader : {ReadBy::Export, ReadBy::View}) {
      CAPTURE(std::string(thought.name));
      CAPTURE(int(reader));
      Orders edited, fresh;
      for (Orders* orders : {&edited, &fresh}) {
        for (const char* column : kColumns) orders->show(column);
        thought.design(*orders);
      }
      must(edited.load());
      // The pages are made once before the edit as well, so values kept from this walk would also
      // be noticed if they were still used.
      const std::string before = pages(edited);
      thought.edit(edited);
      must(prepare(edited, reader));
      thought.edit(fresh);
      const std::string after = pages(fresh);
      const std::string now = pages(edited);
      CHECK(now == after);
      // Guards the table: an edit without a visible effect would let the comparison above pass
      // even if it were ignored.
      CHECK(before != after);
    }
}

TEST_CASE(
    "Another selection finds all of its records, and asks the database only where some may be missing") {
  // The saved records are enough if the first selection left out none, or if the second can pass
  // only what the first has passed. Ids above 5 are also above 3, but ids above 1 include 2 and 3,
  // which are missing. In the last row the second selection is narrower too, but it has
  // statements, and the database is asked.
  const struct {
    std::string first, then;
    bool reads;
  } cases[] = {
      {"", "{O.Id} > 3", false},
      {"{O.Id} > 3", "{O.Id} > 5", false},
      {"{O.Id} > 3", "{O.Id} > 1", true},
      {"{O.Id} > 3", "", true},
      {"{O.Id} * 2 > 0", "", false},  // It has left out none.
      {"{O.Id} mod 2 = 1", "{O.Amount} > 3 and {O.Id} mod 2 = 1", false},
      {"{O.Id} mod 2 = 1", "{O.Id} mod 2 = 1 or {O.Id} = 2", true},
      {"{O.Id} mod 2 = 1", "{O.Id} mod 3 = 1", true},
      {"{O.City} in ['Arica', 'Talca']", "{O.City} = 'Talca'", false},
      {"{O.City} = 'Talca'", "{O.City} = 'Arica'", true},
      {"{O.Id} >= {@Least}", "{O.Id} >= {@Least} and {O.Shipped}", false},
      {"{O.Id} mod 5 >= {@Least}", "{O.Id} mod 5 >= {@Least} and {O.Shipped}", false},
      {"NumberVar n := 3; {O.Id} > n", "NumberVar n := 3; {O.Id} > n and {O.Shipped}", true},
  };
  for (const auto& [first, then, reads] : cases) {
    CAPTURE(first);
    CAPTURE(then);
    Orders edited, fresh;
    for (Orders* orders : {&edited, &fresh}) {
      for (const char* column : kColumns) orders->show(column);
      // Some rows select by city. With the column there from the start, rows are read because of
      // missing records and not because of a missing column.
      orders->show("O.City");
      orders->addFormula("Least", "3");
    }
    edited.selectRecords(first);
    must(edited.load());
    edited.database().server().rowsRead = 0;
    for (Orders* orders : {&edited, &fresh}) orders->selectRecords(then);
    must(edited.load());
    CHECK(pages(edited) == pages(fresh));
    CHECK((edited.database().server().rowsRead > 0) == reads);
  }
}

// Groups in original order follow the first record of each that is selected: Chile with record 1,
// Peru with 2, Åland with 6. When Peru is deselected and comes back, it has to stand between the
// two again and not at the end.
TEST_CASE("Groups in original order are those of the selected records, whenever these have changed") {
  // Changes nothing. The load after it then reads all records before there is a group or a
  // selection.
  constexpr auto readAll = [](Orders&) {
  };
  constexpr auto selectAll = [](Orders& o) {
    o.selectRecords("");
  };
  constexpr auto selectNoPeru = [](Orders& o) {
    o.selectRecords("{O.Country} <> 'Peru'");
  };
  constexpr auto groupByCountry = [](Orders& o) {
    o.addGroup(o.field("O.Country"), 0, vrOriginalOrder);
  };
  constexpr auto groupByCity = [](Orders& o) {
    o.addGroup(o.field("O.City"));
  };
  constexpr auto sortDown = [](Orders& o) {
    o.definition().SetRecordSortField(0, std::make_unique<RDSortField>(&o.field("O.Id"), vrDescendingOrder));
  };
  // In the first history the group is added while Peru is left out, in the second before that. In
  // the third, the first reading already has the group.
  const std::vector<void (*)(Orders&)> histories[] = {
      {readAll, selectNoPeru, groupByCountry, groupByCity, selectAll},
      {readAll, groupByCountry, sortDown, selectNoPeru, selectAll},
      {groupByCountry, selectNoPeru, sortDown},
  };
  for (auto& history : histories) {
    Orders edited;
    for (const char* column : kColumns) edited.show(column);
    edited.show("O.City");
    for (auto edit = history.begin(); edit != history.end(); ++edit) {
      CAPTURE(&history - histories);
      CAPTURE(edit - history.begin());
      (*edit)(edited);
      must(edited.load());
      Orders fresh;
      // The fresh report takes all steps so far at once and is read only after the last of them.
      for (auto made = history.begin(); made <= edit; ++made) (*made)(fresh);
      CHECK(pages(edited) == pages(fresh));
    }
  }
}

// The total belongs to the cities, which move from level 1 to level 2. Had it stayed with level 1,
// Chile's four records would show 24 instead of 14 for Arica and 10 for Talca.
TEST_CASE_FIXTURE(Orders, "A group's totals stay its own when another group is put around it") {
  RDGroupAreaPair& cities = addGroup(field("O.City"));
  RDFieldDefinition& total = showTotal(1);
  CHECK(column(total) == "14 14 50 2 2 10 10");
  // The country is added inside the cities and then moved around them, as the list names the
  // groups from the outside in.
  definition().ReorderGroups(std::vector{&addGroup(field("O.Country")), &cities});
  must(load());
  CHECK(column(total) == "50 14 14 10 10 2 2");
}
