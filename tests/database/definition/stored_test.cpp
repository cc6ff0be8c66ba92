// The stream "Database (TLV)": what is written comes back, older letters load, and damage is refused.
#include <doctest/doctest.h>

#include "database/access/access_fixture.h"
#include "database/access/registry/connection_text.h"
#include "database/access/stored_text.h"
#include "database/definition/handle_services.h"
#include "database/definition/stored_samples.h"
#include "support/hex.h"

using namespace vr;
using namespace vr::sample;
using namespace std::string_literals;

namespace {

std::string streamOf(const DBOpenedDatabase& database) {
  std::string bytes;
  REQUIRE(writeDefinition(database, bytes) == 0);
  return bytes;
}

// REQUIRE ends the case when loading fails, so callers may use the result without testing it for
// null.
std::unique_ptr<DBOpenedDatabase> databaseOf(const std::string& bytes) {
  std::unique_ptr<DBOpenedDatabase> database;
  REQUIRE(readDefinition(bytes, database) == 0);
  return database;
}

// The pointer starts with a database in it, so that the check proves that a failed load empties
// it. An error code and a database never come back together.
ErrorCode failureOfStream(const std::string& bytes) {
  auto database = std::make_unique<DBOpenedDatabase>();
  const ErrorCode result = readDefinition(bytes, database);
  CHECK(bool(result) == !database);
  return result;
}

DBTableRecord& storedTable(const std::unique_ptr<DBOpenedDatabase>& database, size_t position) {
  return *database->Connection().Tables().at(position);
}

// The parts of a table that differ by letter. It has the fields "id" and "day", and an index on the first.
struct HandMadeTable {
  // The default index words suit the later letters. Cases for older letters pass shorter lists,
  // because the number of words depends on the letter.
  std::string words, behindWords, indexWords = wordBytes({1, 1, 1, 1, 0, 1, 1}), indexNames;
  std::string driver = "XQBXBSE.DLL", parameters = tlvWords(0x202A, {0});

  // The fields are stored last to first: "day" is written ahead of "id", yet "id" loads as field
  // 0. The key position 0 of the index therefore means "id".
  std::string named(const std::string& alias) const {
    std::string bytes = tlvText(0x2006, driver) + tlvText(0x2004, "c:\\data\\" + alias + ".dbf") +
                        tlvText(0x2005, "") + tlvText(0x2011, alias) + tlvBytes(0x2012, words) + behindWords +
                        tlvWords(0x2007, {2});
    const std::string noMembers = tlvWords(0x203C, {0, 0, 0, 0, 0, 0, 0, 0, 1});
    bytes += tlvText(0x2008, "day") + tlvWords(0x2009, {9, 4, 1, 0, 0, 0, 0, 4, 0}) + noMembers;
    bytes += tlvText(0x2008, "id") + tlvWords(0x2009, {4, 4, 1, 0, 0, 0, 0, 4, 0}) + noMembers;
    return bytes + parameters + tlvWords(0x200A, {1}) + tlvBytes(0x200B, indexWords) + tlvWords(0x200C, {0}) +
           indexNames + tlvWords(0x202F, {0});
  }
};

std::string handMadeLogOn(const std::string& password = "") {
  return tlvText(0x2019, "Main") + tlvText(0x201A, "shop") + tlvText(0x201B, "ann") +
         tlvText(0x201C, password);
}

// Both tables are named under the same tag, so their order alone tells the start of the link from
// its end. The leading count is 1, and the words at the end vary with the letter.
std::string handMadeLink(const std::string& from, const std::string& field, const std::string& to,
                         const std::string& words) {
  return tlvWords(0x200D, {1}) + tlvText(0x200E, from) + tlvWords(0x2013, {1}) + tlvText(0x200F, field) +
         tlvText(0x200E, to) + tlvBytes(0x2010, words);
}

// A stream of a letter from "M" to "R" with the file tables "a" and "b".
std::string twoFileTables(char letter) {
  // The stream stops before the links, so the caller has to append either handMadeLink or a link
  // count of 0.
  const HandMadeTable table = {wordBytes({1, 0, 0, 0, 0, 0}), tlvText(0x2021, "")};
  return tlvHeader(letter) + tlvWords(0x2003, {2, 0}) + table.named("a") + table.named("b");
}

// A case can put settings ahead of this and options behind it, as those records stand outside the
// part that is built here.
std::string noTables() {
  return tlvHeader('N') + tlvWords(0x2003, {0, 0}) + tlvWords(0x200D, {0});
}

}  // namespace

TEST_CASE_FIXTURE(AccessTest, "All that a database stores comes back, though its drivers are missing") {
  DBOpenedDatabase written;
  fillWithEverything(written);
  const std::string bytes = streamOf(written);
  const auto read = databaseOf(bytes);
  // Equal bytes alone would also come out if a value were lost in writing, so the members are
  // compared one by one below.
  CHECK(streamOf(*read) == bytes);

  REQUIRE(read->Connection().Tables().size() == 3);
  // std::tie makes a tuple of references, so nothing is copied and the tables have to outlive the
  // comparison.
  auto textsOf = [](const DBTableRecord& t) {
    return std::tie(t.name, t.physicalName, t.description, t.location, t.fileName, t.dictionaryFile,
                    t.databaseFile, t.connectText, t.driverName, t.isServerTable, t.kind, t.subType,
                    t.markedForRelocation, t.generatedIndexCount, t.privateData);
  };
  for (size_t i = 0; i < 3; ++i) {
    const DBTableRecord &before = *written.Connection().Tables()[i], &after = storedTable(read, i);
    CHECK(textsOf(after) == textsOf(before));
    CHECK(after.fields == before.fields);
    CHECK(after.indexes == before.indexes);
    CHECK(after.logOn == before.logOn);
    // A table that had no parameters may come back with an empty list, so both count as the same
    // here.
    CHECK(after.parameters.value_or(DBParamList()).Equals(before.parameters.value_or(DBParamList())));
  }
  // Here the pointers are compared and not the texts: the two tables that shared one buffer must
  // share one again. The next check looks at the content.
  CHECK(storedTable(read, 1).connectBuffer == storedTable(read, 2).connectBuffer);
  CHECK(*storedTable(read, 1).connectBuffer == *written.Connection().Tables()[1]->connectBuffer);

  // Links hold pointers, which can never be equal between two databases. The copy is turned to the
  // tables at the same positions in the loaded one, and then all other members compare directly.
  DBLinkList links = written.Connection().links;
  links[0].from = links[1].to = &storedTable(read, 1);
  links[0].to = links[1].from = &storedTable(read, 0);
  CHECK(read->Connection().links == links);
  CHECK(read->options == written.options);
  CHECK(read->serverRequest.userParts == written.serverRequest.userParts);
  CHECK(read->storedSettings == written.storedSettings);
  CHECK(read->Connection().verifyOnEveryPrint);
  // Loading must not log on anywhere, although the tables carry log-on texts.
  CHECK(DBRegistry().ListSessions().empty());
}

TEST_CASE_FIXTURE(AccessTest, "A table and a link are written as these records") {
  DBOpenedDatabase database;
  DBTableRecord table = serverTableOf("t", logOnOf("shop", "ann"));
  table.fields = {{.name = "a", .type = FieldType::Number, .length = 8}, {.name = "é", .length = 3}};
  table.indexes = {{.keyFields = {1}}};
  table.connectBuffer = std::make_shared<DBGlobalBuffer>(DBGlobalBuffer::OfText("Port=1"));
  // The table is linked to itself through the record inside the connection, which is possible when
  // the list is filled directly.
  DBTableRecord& added = database.Connection().Append(table);
  database.Connection().links = {
      {&added, {0}, &added, true, 0, {0}, SQLJoinType::Less, DBLookupType::Product}};
  database.serverRequest.userParts.where.after = "AND 1";
  const std::string bytes = streamOf(database);

  const std::string noMembers = tlvWords(0x203C, {0, 0, 0, 0, 0, 0, 0, 0, 1});
  // The expected bytes show the fields written last to first, with "é" as the one byte E9, ahead
  // of "a". The index key still says 1, the position of "é" in the table. The text ends with the
  // tag and length of the options record.
  const std::string beginning =
      tlvBytes(0x2044, "\0\0\0\0\0"s) + tlvHeader('T') + tlvWords(0x2023, {0, 0, 0, 0, 0, 1}) +
      tlvText(0x2024, "AND 1") + tlvWords(0x2003, {1, 0}) + tlvText(0x2006, "XQSTEST.DLL") +
      tlvText(0x2004, "t") + tlvText(0x2005, "") + tlvText(0x2011, "t") +
      tlvWords(0x2012, {1, 0, 0, 1, 0, 0}) + tlvWords(0x2039, {0}) + handMadeLogOn() + tlvText(0x2021, "") +
      tlvWords(0x2007, {2}) + tlvText(0x2008, "\xE9") + tlvWords(0x2009, {11, 3, 1, 0, 0, 0, 0, 0, 0}) +
      noMembers + tlvText(0x2008, "a") + tlvWords(0x2009, {6, 8, 1, 0, 0, 0, 0, 0, 0}) + noMembers +
      tlvWords(0x202A, {0}) + tlvWords(0x200A, {1}) + tlvWords(0x200B, {0, 1, 1, 1, 0, 1, 1}) +
      tlvWords(0x200C, {1}) + tlvWords(0x202F, {0}) +
      handMadeLink("t", "a", "t", wordBytes({1, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 8, 0})) +
      wordBytes({0x2036, 112});
  const std::string ending = tlvWords(0x204E, {1, 0}) + tlvText(0x2045, "t") + tlvWords(0x204F, {0, 0}) +
                             tlvBytes(0x2050, "Port=1\0\0"s) + tlvWords(0x2051, {0, 0}) + tlvText(0x2052, "");
  // The 112 bytes of options between the two parts are stepped over and not compared.
  CHECK(hexOf(bytes.substr(0, beginning.size())) == hexOf(beginning));
  CHECK(hexOf(bytes.substr(beginning.size() + 112)) == hexOf(ending));
}

TEST_CASE("A stored text is in code page 1252 where it fits") {
  // The first text fits the code page and takes one byte for each letter. The second does not, so
  // it is kept in UTF-8 behind the mark EF BB BF. The first literal is split because the "e" would
  // otherwise be read as part of the hex escape before it.
  const std::pair<const char*, const char*> cases[] = {
      {"Größe €",
       "Gr\xF6\xDF"
       "e \x80"},
      {"Łódź", "\xEF\xBB\xBFŁódź"},
      {"ï»¿x", "\xEF\xBB\xBFï»¿x"},  // In the code page it would look like the mark.
      {"", ""},
  };
  for (const auto& [text, bytes] : cases) {
    // Both directions are checked, since a text that is merely written well could still be read in
    // the wrong form.
    CHECK(toStoredText(text) == bytes);
    CHECK(fromStoredText(bytes) == text);
  }
}

TEST_CASE("A connect text loses its passwords and nothing else") {
  // The rows go by key and not by content: letter case and blanks around the key do not matter,
  // and a value "pwd" or a key "Password Hint" stays. A semicolon inside braces or quotes does not
  // end the value, with }} or a doubled quote standing for one. A brace that never closes takes
  // the rest of the text with it, so Port=1 goes too. A quoted text within the text is searched as
  // well.
  const std::pair<const char*, const char*> cases[] = {
      {"DSN=Shop;PWD=secret;UID=ann", "DSN=Shop;UID=ann"},
      {"password = secret", ""},
      {"UID=ann; Password=se\"cret", "UID=ann"},
      {"PWD={se;cr}}et};Port=1;pwd='a;b'", "Port=1"},
      {"Password=\"a;\"\"b\";Port=1", "Port=1"},
      {"PWD={never closed;Port=1", ""},
      {"Extended Properties=\"DSN=x;PWD=secret\";Mode=1", "Extended Properties=\"DSN=x\";Mode=1"},
      {"Jet OLEDB:Database Password=secret;Mode=1", "Mode=1"},
      {"Password Hint=dog;Database=pwd", "Password Hint=dog;Database=pwd"},
  };
  for (const auto& [text, kept] : cases) CHECK(DBWithoutPassword(text) == kept);
}

TEST_CASE_FIXTURE(AccessTest, "No password is written, and one that a stream holds is taken") {
  DBOpenedDatabase database;
  // The password stands in four places: the log-on's own member, the database name, the connect
  // text and the connect buffer. The search for "secret" in the bytes covers them all.
  DBTableRecord table = serverTableOf("t", logOnOf("shop;PWD=secret", "ann", "secret"));
  table.connectText = "Password=secret";
  table.connectBuffer = std::make_shared<DBGlobalBuffer>(DBGlobalBuffer::OfText("Port=1;PWD=secret"));
  const DBTableRecord& added = database.Connection().Append(table);
  const std::string bytes = streamOf(database);
  CHECK(bytes.find("secret") == bytes.npos);
  // Writing drops the password from the stream only. The table in memory keeps it and can go on
  // logging on.
  CHECK(added.logOn->password == "secret");
  // The loaded text is without the password and the one in memory has it, yet they count as the
  // same connect text.
  CHECK(DBSameConnectText(storedTable(databaseOf(bytes), 0).connectBuffer.get(), added.connectBuffer.get()));

  // Streams of this older letter may hold a password, and it is taken over on loading.
  const HandMadeTable withPassword = {wordBytes({1, 0, 0, 1}), handMadeLogOn("old")};
  const auto old =
      databaseOf(tlvHeader('K') + tlvWords(0x2003, {1, 0}) + withPassword.named("a") + tlvWords(0x200D, {0}));
  CHECK(storedTable(old, 0).logOn->password == "old");
}

TEST_CASE_FIXTURE(AccessTest, "A stream of the first letter loads, and is written as one of the last") {
  // This letter has one word for the table and two for the index. The single word becomes the
  // subtype.
  const HandMadeTable table = {
      .words = wordBytes({5}), .indexWords = wordBytes({0, 1}), .driver = "XQBJET.DLL"};
  // The record with the unknown tag must be stepped over by its length. The link names tables and
  // a field that do not exist, and with this letter that loses the link and not the whole stream.
  const auto database = databaseOf(tlvHeader('A') + tlvWords(0x2003, {1}) + tlvText(0x7777, "unknown") +
                                   table.named("a") + handMadeLink("x", "y", "z", wordBytes({0, 0})));
  const DBTableRecord& read = storedTable(database, 0);
  CHECK(read.kind == TableKind::Recurring);
  CHECK(read.subType == 5);
  // The stored path is one text and is split behind its last backslash into folder and file name.
  CHECK(read.location == "c:\\data\\");
  CHECK(read.fileName == "a.dbf");
  CHECK(read.fields[0].name == "id");
  CHECK(read.fields[1].length == 23);  // That driver delivers its dates with their times.
  CHECK(read.indexes[0] == DBIndexRecord{.keyFields = {0}, .indexType = 1});
  CHECK(database->Connection().links.empty());
  // There is no settings record in the stream, so these are the defaults.
  CHECK(database->storedSettings == DBStoredSettings{5, 0, 0});
  CHECK(database->options == DBReportOptions());
  // The settings record comes first and takes 9 bytes, two words and five bytes of data, so the
  // header with the last letter starts at offset 9.
  CHECK(streamOf(*database).find(tlvHeader('T')) == 9);
}

TEST_CASE_FIXTURE(AccessTest, "Before aliases, a link names its tables by their first texts") {
  const HandMadeTable table = {wordBytes({1, 0}), "", wordBytes({1, 1, 0, 1}), tlvText(0x2016, "id.ndx")};
  // The link calls its tables by their paths, and must match "c:\data\b.dbf" in spite of capitals
  // and a blank at the end. The 1 behind the number of tables is what sets verifyOnEveryPrint.
  const auto database =
      databaseOf(tlvHeader('E') + tlvWords(0x2003, {2, 1}) + table.named("a") + table.named("b") +
                 handMadeLink("C:\\DATA\\B.DBF ", "day", "c:\\data\\a.dbf", wordBytes({1, 0})));
  CHECK(database->Connection().links ==
        DBLinkList{{&storedTable(database, 1), {1}, &storedTable(database, 0), true}});
  CHECK(storedTable(database, 0).indexes[0] ==
        DBIndexRecord{
            .unique = true, .keyFields = {0}, .indexType = 2, .defaultFile = false, .fileName = "id.ndx"});
  CHECK(database->Connection().verifyOnEveryPrint);
}

TEST_CASE_FIXTURE(AccessTest, "In a stream of letter K, a link within one server gets a list of indexes") {
  // The fourth word is 1 for a table on a server, and the log-on records then follow the words.
  const HandMadeTable table = {
      .words = wordBytes({1, 0, 0, 1}), .behindWords = handMadeLogOn(), .driver = "XQSODBC.DLL"};
  // Both tables have the same log-on. The link's three words hold no indexes, so the list with one
  // entry is made while loading. " B" matches "b" without its blank and capital.
  const auto database = databaseOf(tlvHeader('K') + tlvWords(0x2003, {2, 0}) + table.named("a") +
                                   table.named("b") + handMadeLink("a", "id", " B", wordBytes({1, 0, 2})));
  CHECK(storedTable(database, 0).logOn->database == "shop");
  CHECK(database->Connection().links == DBLinkList{{.from = &storedTable(database, 0),
                                                    .fromFields = {0},
                                                    .to = &storedTable(database, 1),
                                                    .indexes = {0}}});
}

TEST_CASE_FIXTURE(AccessTest, "The words of a link are read as far as its letter has them") {
  using enum SQLJoinType;
  using enum DBLookupType;
  // The list has 16 words, and length cuts it in bytes. Word 13 counts the indexes, word 14 is the
  // join type and word 15 the partial match, counted from 0. The ten words between the third and
  // the count agree with the limit of ten indexes, and the nines among them must have no effect.
  auto words = [](uint16_t third, size_t length) {
    return wordBytes({1, 0, third, 0, 0, 9, 9, 9, 9, 9, 9, 9, 9, 2, 5, 1}).substr(0, length);
  };
  const struct {
    char letter;
    std::string words;
    size_t indexes;
    SQLJoinType join;
    DBLookupType lookup;
    bool partial;
  } cases[] = {
      {'M', words(2, 32), 0, Equal, Series, false},
      {'M', words(4, 6), 0, LeftOuter, Parallel, false},  // The third word may be a join type.
      {'N', words(4, 28), 2, LeftOuter, Parallel, false},
      {'N', words(4, 27), 0, Equal, Parallel, false},
      {'N', words(1, 27), 0, Equal, Product, false},
      {'O', words(1, 32), 2, RightOuter, Product, false},
      {'Q', words(1, 32), 2, RightOuter, Product, true},
  };
  // The count of indexes is complete with 28 bytes. One byte less leaves no indexes, and the third
  // word is then no longer taken as a join type either. The last two rows hold the same bytes, but
  // the partial match is read only from the later letter.
  for (const auto& c : cases) {
    CAPTURE(&c - cases);
    const auto database = databaseOf(twoFileTables(c.letter) + handMadeLink("a", "id", "b", c.words));
    const DBLinkRecord& link = database->Connection().links.at(0);
    CHECK(link.indexes.size() == c.indexes);
    CHECK(link.joinType == c.join);
    CHECK(link.lookupType == c.lookup);
    CHECK(link.partialMatch == c.partial);
  }
}

TEST_CASE_FIXTURE(AccessTest, "The short forms of a parameter say by its value that it is null") {
  auto parameter = [](std::string name, std::initializer_list<uint16_t> words, std::string value) {
    return tlvText(0x202B, name) + tlvWords(0x202C, words) + tlvText(0x202D, value);
  };
  // The count record says 2, so the text must hold exactly two parameters.
  auto load = [](const std::string& parameters) {
    const HandMadeTable table = {.words = wordBytes({2, 0}),
                                 .parameters = tlvWords(0x202A, {2}) + parameters};
    return databaseOf(tlvHeader('F') + tlvWords(0x2003, {1, 0}) + table.named("p") + tlvWords(0x200D, {0}));
  };
  // With five words the text "VRWNull" alone makes a parameter null. Loading this form is noted in
  // changeKind, which the longer form leaves at None.
  const auto oldest =
      load(parameter("a", {12, 9, 0, 0, 3}, "\xE9t") + parameter("b", {4, 4, 0, 0, 8}, "VRWNull"));
  const DBParamList& first = *storedTable(oldest, 0).parameters;
  CHECK(first[0].valueKind == FieldType::String);
  CHECK(first[0].FormatValueText() == "ét");
  CHECK(first[1].IsNull());
  CHECK(oldest->changeKind == DBChangeKind::OldParametersRead);

  // With eight words the seventh decides as well. Both parameters have the same text, but the
  // second has 0 there: it is not null and simply has no value.
  const auto later = load(parameter("a", {4, 4, 0, 0, 8, 4, 1, 0}, "VRWNull") +
                          parameter("b", {4, 4, 0, 0, 8, 4, 0, 0}, "VRWNull"));
  const DBParamList& second = *storedTable(later, 0).parameters;
  CHECK(second[0].IsNull());
  CHECK((!second[1].IsNull() && second[1].values.empty()));
  CHECK(later->changeKind == DBChangeKind::None);
}

TEST_CASE_FIXTURE(AccessTest, "Settings and options of another length") {
  // Only a record of exactly five bytes is taken, read as 1, 2 and 3. Six or four bytes leave the
  // defaults of 5, 0 and 0, and the stream still loads.
  CHECK(databaseOf(tlvBytes(0x2044, "\1\0\2\0\3"s) + noTables())->storedSettings ==
        DBStoredSettings{1, 2, 3});
  CHECK(databaseOf(tlvBytes(0x2044, "\1\0\2\0\3\0"s) + noTables())->storedSettings ==
        DBStoredSettings{5, 0, 0});
  CHECK(databaseOf(tlvBytes(0x2044, "\1\0\2\0"s) + noTables())->storedSettings == DBStoredSettings{5, 0, 0});

  // Options that lie within the 80 bytes are read, so the zeros switch the messages off. Those
  // beyond the end keep their defaults, so createGroupTree stays on.
  const DBReportOptions shorter = databaseOf(noTables() + tlvBytes(0x2036, std::string(80, '\0')))->options;
  CHECK_FALSE(shorter.morePrintEngineErrorMessages);
  CHECK(shorter.createGroupTree);
  // This record is longer than the 112 bytes that are written, and the surplus does no harm. It
  // reaches as far as createGroupTree, whose zero now counts.
  std::string longer(120, '\0');
  longer[0x06] = 77;
  longer[0x6C] = 1;
  longer.replace(0x1C, 3, "XQS");
  const DBReportOptions options = databaseOf(noTables() + tlvBytes(0x2036, longer))->options;
  CHECK((options.selectDistinct && !options.createGroupTree));
  CHECK(options.requestedDriver == "XQS");
  CHECK(options.convertDateTimeType == DBReportOptions().convertDateTimeType);
}

TEST_CASE_FIXTURE(AccessTest,
                  "Reading passes on the generations of an outline, and leaves the user's choice") {
  // The number of generations is stored in the stream but handed on through the global options,
  // whereas the zeros in the rest of the record must not reset StoreOutline.
  std::string options(112, '\0');
  options[0x48] = 3;
  GetDatabaseOptions().StoreOutline = true;
  databaseOf(noTables() + tlvBytes(0x2036, options));
  // std::exchange puts the global number back to 0 while checking it, so that later cases do not
  // find it.
  CHECK(std::exchange(GetDatabaseOptions().olapGenerationCount, 0) == 3);
  CHECK(GetDatabaseOptions().StoreOutline);
}

TEST_CASE_FIXTURE(AccessTest, "The user's order comes back in each of its forms") {
  // The five forms are no text, a text before, a text after, both, and a text with the flag set.
  // They must stay distinct when loaded, so the whole clause is compared.
  const SQLUserParts::Clause cases[] = {
      {}, {false, "1, ", ""}, {false, "", ", 2"}, {false, "1, ", ", 2"}, {true, "3", ""}};
  for (const auto& order : cases) {
    DBOpenedDatabase database;
    database.serverRequest.userParts.orderBy = order;
    CHECK(databaseOf(streamOf(database))->serverRequest.userParts.orderBy == order);
  }
}

TEST_CASE_FIXTURE(AccessTest, "The address of a host's record set is neither written nor read") {
  DBOpenedDatabase database;
  DBTableRecord table = serverTableOf("t", {});
  table.driverName = "XQSADX.DLL";
  // Private data that is an address means nothing outside the process that made it. Whether it is
  // one depends on the driver, so the same bytes are tried under two driver names.
  table.privateData = {3, "ADDRESS!"};
  DBTableRecord& added = database.Connection().Append(table);
  std::string bytes = streamOf(database);
  CHECK(storedTable(databaseOf(bytes), 0).privateData == table.privateData);

  // The new name has the same length, so the record's length stays right. The small letters show
  // that the driver is recognized in any letter case. Reading has to drop the data even though the
  // stream holds it.
  bytes.replace(bytes.find("SADX"), 4, "sado");
  CHECK(storedTable(databaseOf(bytes), 0).privateData == DBTablePrivateData());
  // With the other driver in memory, the data must not reach the stream at all.
  added.driverName = "XQSADO.DLL";
  CHECK(streamOf(database).find("ADDRESS!") == std::string::npos);
}

TEST_CASE_FIXTURE(AccessTest, "A newer version is refused") {
  // "U" follows the last known letter and "@" comes before the first, and a higher major number is
  // refused even with a known letter. Each refusal shows a box, which has to be announced before
  // the load.
  for (const std::string& header : {tlvHeader('U'), tlvHeader('@'), tlvHeader('T', 0, 2)}) {
    expectBox("newer version than expected");
    CHECK(failureOfStream(header) == error::dictionaryIntegrityError);
  }
  // With the option off the code is the same, and no box is announced because none may appear.
  GetDatabaseOptions().morePrintEngineErrorMessages = false;
  CHECK(failureOfStream(tlvHeader('U')) == error::dictionaryIntegrityError);
}

TEST_CASE_FIXTURE(AccessTest, "A stream that is cut anywhere is refused") {
  DBOpenedDatabase database;
  fillWithEverything(database);
  const std::string bytes = streamOf(database);
  // The cuts include the empty stream and those that fall exactly between two records, where no
  // single record is damaged. So the last records cannot be left out either.
  for (size_t length = 0; length < bytes.size(); ++length) {
    CAPTURE(length);
    REQUIRE(failureOfStream(bytes.substr(0, length)) == error::notSupported);
  }
  // The caller gets the general code, while the current error also holds the particular one.
  CHECK(QMGetCurrentError()->HasCode(error::invalidTlvRecord));
}

TEST_CASE_FIXTURE(AccessTest, "A stream that contradicts itself is refused") {
  const std::string words(32, '\0');
  std::string elevenIndexes = words, twoOfOneName = twoFileTables('Q'), keyBeyond = twoFileTables('Q');
  // Byte 26 is the low byte of word 13, the count of indexes, and ten is the most that a link has
  // room for.
  elevenIndexes[26] = 11;
  // The replaced records have six bytes each, as have the new ones, so the rest of the stream
  // keeps its place. Both tables are then called "a", and the first index of the other stream
  // names field 2 where only 0 and 1 exist.
  twoOfOneName.replace(twoOfOneName.find(tlvText(0x2011, "b")), 6, tlvText(0x2011, "a"));
  keyBeyond.replace(keyBeyond.find(tlvWords(0x200C, {0})), 6, tlvWords(0x200C, {2}));
  // Unlike the oldest letter, this one makes a link to an unknown table or field fail the whole
  // load.
  const std::string streams[] = {
      twoFileTables('Q') + handMadeLink("a", "id", "c", words),
      twoFileTables('Q') + handMadeLink("a", "name", "b", words),
      twoFileTables('Q') + handMadeLink("a", "id", "b", elevenIndexes),
      twoOfOneName + tlvWords(0x200D, {0}),
      keyBeyond + tlvWords(0x200D, {0}),
  };
  for (const std::string& bytes : streams) CHECK(failureOfStream(bytes) == error::dictionaryIntegrityError);
}

TEST_CASE_FIXTURE(AccessTest, "A record that cannot be written fails the whole stream") {
  DBOpenedDatabase database;
  fillWithEverything(database);
  std::string bytes;
  SUBCASE("a text is too long") {
    // The length of a record has 16 bits, so 70000 bytes cannot be stored in one.
    database.serverRequest.userParts.where.after.assign(70000, 'x');
  }
  SUBCASE("a link has eleven indexes") {
    // One index more than the ten that a link record can hold.
    database.Connection().links[1].indexes.resize(11);
  }
  CHECK(writeDefinition(database, bytes) == error::notSupported);
}

TEST_CASE_FIXTURE(AccessTest, "The fields of a dictionary that does not open stay with the report") {
  // The reference has two texts at fixed places, 0 and 80, and a number at 160. Each replacement
  // has the length of what it replaces, so the later offsets stay right.
  std::string shortReference(164, '\0');
  shortReference.replace(0, 11, "c:\\shop.dc5").replace(80, 11, "..\\shop.dc5").replace(160, 1, "\7");
  // The version would be refused for an ordinary database, but with a first word of 1 it is not
  // held to that limit.
  const std::string beginning =
      tlvHeader('Z', 1, 9) + tlvBytes(0x201D, shortReference) + tlvText(0x2053, "open");
  // The eight words come back as 1, 2, the type Currency for 7, the length 8 and the pair 3 and 4.
  const std::string field =
      tlvText(0x2025, "orders.total") + tlvWords(0x2026, {1, 0, 2, 0, 7, 8, 3, 4}) + tlvText(0x2027, "Total");
  const std::string ending = tlvWords(0x2023, {0, 0, 0, 0, 0, 0}) + tlvText(0x503B, "TORNAVEX") +
                             tlvText(0x201A, "") + tlvText(0x201B, "") + tlvText(0x201C, "") +
                             tlvText(0x2024, "1");

  const auto first = databaseOf(beginning + tlvWords(0x2028, {5}) + field + ending);
  // The second database has gone through the current writer, so the loop proves that the fields
  // survive storing as well as the first load.
  const auto again = databaseOf(streamOf(*first));
  for (const DBOpenedDatabase* database : {first.get(), again.get()}) {
    CHECK(database->location == "c:\\shop.dc5");
    CHECK(database->secondaryLocation == "..\\shop.dc5");
    CHECK(database->documentId == 7);
    CHECK(database->dictionaryOpenText == "open");
    CHECK(database->infoFieldRefs ==
          std::vector<DBInfoFieldRef>{{"orders.total", 1, 2, FieldType::Currency, 8, {3, 4}, "Total"}});
    CHECK(database->serverRequest.userParts.orderBy.before == "1");
  }
  // Loading succeeded without the dictionary, and its absence is reported only when the definition
  // is verified.
  CHECK(DBDefVerify(*first) == error::databaseFileNotFound);
  // Without a stored field there is nothing to go on with, so here the missing dictionary fails
  // the load itself.
  CHECK(failureOfStream(beginning + tlvWords(0x2028, {0}) + ending) == error::databaseFileNotFound);
}

TEST_CASE_FIXTURE(AccessTest, "A clone shares the tables, and either may go first") {
  auto database = std::make_unique<DBOpenedDatabase>();
  fillWithEverything(*database);
  const auto clone = DBDefClone(*database);
  // The clone has the very same connection object, not a copy, so a change to a table is seen
  // through both.
  CHECK(&clone->Connection() == &database->Connection());
  CHECK(clone->options == database->options);
  // Destroying the first empties the caller's pointer, which is why the second call below gets an
  // error. The shared tables live on with the clone.
  CHECK(DBDefDestroy(database) == 0);
  CHECK(clone->Connection().Tables().size() == 3);
  CHECK(DBDefDestroy(database) == error::notSupported);
}
