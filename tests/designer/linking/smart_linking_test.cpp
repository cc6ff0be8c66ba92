// Tables link themselves, by the names of their fields or by the keys of their server.
#include "designer/linking/diagram.h"
#include "support/linked_tables.h"
#include "support/sample_database.h"

using namespace vr;

namespace {

// The two values of the LinkMethod option, which decides what smart linking tries first.
constexpr int16_t kByName = 0, kByKey = 1;

// Holds a sample database on one of the back ends and a report that takes its tables from there.
// Automatic linking is switched off, so that the links come from the calls in the tests.
struct Shop : LinkedTables {
  explicit Shop(BackEnd backEnd, const std::string& statements) : sample(backEnd, statements) {
    GetDatabaseOptions().AutoSmartLinkWhenEnterGL = false;
  }
  // The options outlive a Shop. A test may set LinkMethod itself or have it changed by an answer,
  // so it is put back here for the next one.
  ~Shop() {
    CHECK(DialogScript::failures() == "");
    GetDatabaseOptions().LinkMethod = kByKey;
  }
  // Without a location the alias is also the name of the table on the server. A location is needed
  // where the two differ, as for "bosses", which reads "staff".
  void add(const std::string& alias, const std::string& location = {}) {
    addServerTable(alias, sample.isSqlite() ? sqliteLogOn(sample.server()) : postgresLogOn(sample.server()),
                   location);
  }
  // Returns the links that smart linking has made. The text must be taken before FinishDiagram,
  // which empties the diagram. A set that is not linked as a whole makes the finish ask about
  // starting points, so the caller has to queue an answer first.
  std::string smartLinks(LinkSet::OtherWay otherWay = LinkSet::OtherWay::Never) {
    LinkSet set(std::make_unique<ReportLinkContext>(database));
    set.ReloadDiagram();
    set.SmartLinkAll(otherWay);
    const std::string text = linksText(set);
    CHECK(set.FinishDiagram() == 0);
    return text;
  }

  SampleDatabase sample;
};

}  // namespace

TEST_CASE("fields with one name and one type link their tables") {
  struct Case {
    std::vector<std::string> tables;
    std::string links;
  };
  // The spelling must agree in case too, so "id" and "ID" stay apart. A table that finds no
  // partner, like a in the last case, doesn't keep the others from being linked.
  for (const Case& c : {
           Case{{"a: id name", "b: id"}, "a.id>b.id"},
           Case{{"a: id", "b: ID"}, ""},
           Case{{"a: x", "b: x y", "c: y"}, "a.x>b.x b.y>c.y"},
           Case{{"a: x", "b: y", "c: x y"}, "a.x>c.x c.y>b.y"},  // The second waits for the third.
           Case{{"a: x", "b: y", "c: y"}, "b.y>c.y"},
       }) {
    CAPTURE(c.tables);
    Diagram diagram(c.tables);
    diagram.set.SmartLinkAll(LinkSet::OtherWay::Offer);
    CHECK(diagram.links() == c.links);
  }

  Diagram typed({"a: x", "b: x"});
  // Only one of the two fields becomes a string, so the names still agree and the types no longer
  // do.
  typed.database.Connection().Tables()[0]->fields[0].type = FieldType::String;
  typed.set.SmartLinkAll(LinkSet::OtherWay::Offer);
  CHECK(typed.links() == "");
}

TEST_CASE("foreign keys link tables, also those of several columns") {
  for (const BackEnd backEnd : kBackEnds) {
    CAPTURE(int(backEnd));
    // The key of lines names number before year, while the primary key of orders has year first.
    // The links must pair the columns rightly and come in the order of the primary key. Both
    // orders have the number 1, so a link by number alone would give 60 to Ann as well as to Bo.
    Shop shop(backEnd, R"(
      CREATE TABLE customers(id int PRIMARY KEY, name varchar(9));
      CREATE TABLE orders(year int, number int, customer int REFERENCES customers, PRIMARY KEY (year, number));
      CREATE TABLE lines(n int, y int, item int, FOREIGN KEY (n, y) REFERENCES orders(number, year));
      INSERT INTO customers VALUES (7, 'Ann'), (8, 'Bo');
      INSERT INTO orders VALUES (2000, 1, 7), (2001, 1, 8);
      INSERT INTO lines VALUES (1, 2000, 50), (1, 2001, 60), (1, 2000, 70))");
    shop.add("customers");
    shop.add("orders", "ORDERS");  // It is found all the same.
    shop.add("lines");
    CHECK(shop.smartLinks() == "orders.customer>customers.id lines.y>orders.year lines.n>orders.number");
    shop.use("lines.item customers.name");
    std::vector<std::string> rows = shop.rows();
    // The query sets no order, so the rows are sorted before they are compared.
    std::ranges::sort(rows);
    CHECK(rows == std::vector<std::string>{"50|Ann", "60|Bo", "70|Ann"});
  }
}

TEST_CASE("keys are those of their own tables, also where two names read like two others") {
  // Written without a gap, "ab" and "c" read the same as "a" and "bc". Only ab has a foreign key,
  // so a link between a and bc would mean that the names had been run together.
  Shop shop(BackEnd::Sqlite,
            "CREATE TABLE c(id int PRIMARY KEY); CREATE TABLE ab(c int REFERENCES c);"
            "CREATE TABLE bc(id int PRIMARY KEY); CREATE TABLE a(c int)");
  for (const char* table : {"ab", "c", "a", "bc"}) shop.add(table);
  // Only ab and c are linked, which leaves a and bc as further starting points.
  DialogScript::answer("multiple starting points", IDOK);
  CHECK(shop.smartLinks() == "ab.c>c.id");
}

// Of the lines, one has another price than its track.
constexpr char kMusic[] = R"(
  CREATE TABLE artist(id int PRIMARY KEY, name text);
  CREATE TABLE album(id int PRIMARY KEY, name text, artist int REFERENCES artist);
  CREATE TABLE genre(id int PRIMARY KEY, name text);
  CREATE TABLE track(id int PRIMARY KEY, name text, price int, album int REFERENCES album, genre int REFERENCES genre);
  CREATE TABLE line(id int PRIMARY KEY, price int, track int REFERENCES track);
  CREATE TABLE chart(name text, place int); CREATE TABLE notes(place int, note text);
  CREATE TABLE vote(stars int, track int REFERENCES track);
  INSERT INTO artist VALUES (1, 'Ann');
  INSERT INTO album VALUES (10, 'First', 1);
  INSERT INTO genre VALUES (5, 'Folk');
  INSERT INTO track VALUES (100, 'Song', 99, 10, 5);
  INSERT INTO line VALUES (1000, 99, 100), (1001, 79, 100))";

TEST_CASE("keys come before names, which serve tables without keys") {
  struct Case {
    std::vector<const char*> tables;
    int16_t method;
    std::string links;
  };
  // The key of vote leads to track, yet the link runs from track to vote, because line already
  // leads to track. Artist and chart share a name but stay apart, since artist has a key. Chart
  // and notes have none, so their common place links them.
  for (const Case& c : {
           Case{{"line", "track"}, kByKey, "line.track>track.id"},
           Case{{"line", "track"}, kByName, "line.id>track.id line.price>track.price"},
           Case{{"album", "artist", "genre", "line", "track"},
                kByKey,
                "album.artist>artist.id track.album>album.id track.genre>genre.id line.track>track.id"},
           Case{{"line", "vote", "track"}, kByKey, "line.track>track.id track.id>vote.track"},
           Case{{"artist", "genre"}, kByKey, ""},
           Case{{"artist", "chart"}, kByKey, ""},
           Case{{"chart", "line", "track", "notes"}, kByKey, "line.track>track.id chart.place>notes.place"},
       }) {
    CAPTURE(c.links);
    Shop shop(BackEnd::Sqlite, kMusic);
    GetDatabaseOptions().LinkMethod = c.method;
    for (const char* table : c.tables) shop.add(table);
    // To join n tables takes at least n - 1 links. For chart, line, track and notes there are 2
    // links, and 2 + 1 is less than 4, so the question about starting points will come.
    const bool isWhole = std::ranges::count(c.links, '>') + 1 >= std::ssize(c.tables);
    if (!isWhole) DialogScript::answer("multiple starting points", IDOK);
    CHECK(shop.smartLinks() == c.links);
  }

  Shop shop(BackEnd::Sqlite, kMusic);
  for (const char* table : {"line", "track", "genre"}) shop.add(table);
  shop.smartLinks();
  shop.use("line.id line.price genre.name");
  CHECK(shop.rows() == std::vector<std::string>{"1000|99|Folk", "1001|79|Folk"});
}

TEST_CASE("where keys link nothing, names are offered") {
  for (const int answer : {IDNO, IDYES}) {
    Shop shop(BackEnd::Sqlite, kMusic);
    for (const char* table : {"artist", "genre"}) shop.add(table);
    DialogScript::answer("Would you like to try\nsmart linking using field names instead?", answer);
    // After a refusal artist and genre remain unlinked, and finishing asks about them.
    if (answer == IDNO) DialogScript::answer("multiple starting points", IDOK);
    CHECK(shop.smartLinks(LinkSet::OtherWay::Offer) ==
          (answer == IDYES ? "artist.id>genre.id artist.name>genre.name" : ""));
    // Accepting the offer changes the option itself, not just this one run.
    CHECK(GetDatabaseOptions().LinkMethod == (answer == IDYES ? kByName : kByKey));
  }
}

TEST_CASE("a table can be linked to itself under two aliases") {
  Shop shop(BackEnd::Sqlite, R"(
    CREATE TABLE staff(id int PRIMARY KEY, name text, boss int REFERENCES staff);
    INSERT INTO staff VALUES (1, 'Ann', NULL), (2, 'Bo', 1))");
  shop.add("staff");
  shop.add("bosses", "staff");
  LinkSet set(std::make_unique<ReportLinkContext>(shop.database));
  set.ReloadDiagram();
  LinkBox &staff = *set.FindBoxByName("staff"), &bosses = *set.FindBoxByName("bosses");
  // Fields count from 0, so this leads from boss, the third field of staff, to the id of bosses.
  CHECK(set.AddLinkPair({&staff, 2, &bosses, 0}, LinkMessages::Show));
  CHECK(set.FinishDiagram() == 0);
  shop.use("staff.name bosses.name");
  // Ann has no boss, so the link finds no partner for her row and she appears only as the boss of
  // Bo.
  CHECK(shop.rows() == std::vector<std::string>{"Bo|Ann"});
}
