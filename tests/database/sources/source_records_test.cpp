/*
 * Reads table sources from records built by hand and from the rows of a made dictionary, then
 * checks what was understood, what is written back and what is refused. Small helpers put together
 * tagged records, and handMadeSource joins them into a source of each kind, which readSource takes
 * in and storedBytesOf gives out again with the same bytes. CatalogSourceTest describes one table
 * among its neighbours, and a test may alter the rows until fromCatalog writes and opens them.
 */
#include "database/sources/source_fixture.h"
#include "support/dictionary_maker.h"
#include "support/hex.h"

using namespace vr;

namespace {

// It begins as zeros.
struct TestRow : std::string {
  explicit TestRow(size_t size) : std::string(size, '\0') {}
  TestRow& word(size_t offset, uint16_t value) { return put(offset, value); }
  TestRow& number(size_t offset, uint32_t value) { return put(offset, value); }
  TestRow& text(size_t offset, std::string_view bytes) {
    replace(offset, bytes.size(), bytes);
    return *this;
  }

 private:
  template <class T>
  TestRow& put(size_t offset, T value) {
    // The number goes in with the byte order of the machine, which agrees with the records on a
    // little-endian one: 21 becomes 15 00 00 00.
    return text(offset, {reinterpret_cast<const char*>(&value), sizeof value});
  }
};

// A record is its tag, the length of its data and then the data, with two bytes for each of the
// first two. The name ID under tag 0x5013 becomes 13 50 03 00 49 44 00, where the length 3 counts
// the closing zero.
std::string taggedRecord(uint16_t tag, const std::string& data) {
  return TestRow(4).word(0, tag).word(2, uint16_t(data.size())) + data;
}

std::string textRecord(uint16_t tag, const std::string& text) {
  return taggedRecord(tag, text + '\0');
}

// The texts that every kind begins with.
std::string commonRecords(const std::string& driver) {
  // Größen in code page 1252. The literal is split before "en" because e is a hex digit too and
  // would be drawn into the escape before it.
  return textRecord(0x500C, driver) +
         textRecord(0x5007,
                    "Gr\xF6\xDF"
                    "en") +
         textRecord(0x5009, "sizes.dbf") + textRecord(0x500A, "C:\\data\\") +
         textRecord(0x500B, "..\\data\\") + textRecord(0x5008, "Help");
}

// Field 21 is a number, and index 22 has it as its key.
std::string fieldAndIndexRecords() {
  // The field's record begins with the ID 21, the type 6 for a number and the length 8. In the
  // index record the IDs of the key fields start at 4, with room for sixteen up to 68, and their
  // count stands at 78.
  return taggedRecord(0x5012,
                      bytesOfHex("15 00 00 00 06 00 08 00 01 00 02 00 03 00 04 00 05 00 08 00 07 00")) +
         textRecord(0x5013, "ID") + textRecord(0x5014, "sizes") + textRecord(0x5015, "") +
         taggedRecord(
             0x5016,
             TestRow(84).number(0, 22).number(4, 21).word(68, 1).word(74, 1).word(78, 1).word(82, 9)) +
         textRecord(0x501B, "sizes.mdx") + textRecord(0x501A, "BY_ID") + textRecord(0x5019, "");
}

std::string handMadeSource(DBTableSourceKind kind) {
  const std::string counts = bytesOfHex("14 00 00 00 01 00 03 00 01 00 01 00");
  // The tags 0x500A and 0x500B occur already among the common texts, for the table's own place.
  // Here they tell where the container lies, so it is their order that keeps the two apart.
  const std::string container = textRecord(0x500A, "C:\\all\\shop.ddf") + textRecord(0x500B, "..\\all\\");
  const std::string fileHead = taggedRecord(uint16_t(kind), counts) + commonRecords(kXBaseDriver);
  switch (kind) {
    case DBTableSourceKind::File: return fileHead + fieldAndIndexRecords();
    case DBTableSourceKind::Dictionary:
      return fileHead + textRecord(0x500E, "SIZES") + container + fieldAndIndexRecords();
    case DBTableSourceKind::Directory:
      return fileHead + textRecord(0x5039, "ann") + textRecord(0x5011, "Mode=1") + container +
             fieldAndIndexRecords();
    case DBTableSourceKind::Server: break;
  }
  // The log-on is four texts in one record. Their 18 bytes are counted out because the string
  // would otherwise end at the first zero, and textRecord adds the last one. In the parameter's
  // record the length of the value stands at 6 and the value at 78, with 256 bytes up to the end
  // at 334.
  return taggedRecord(0x5006, counts + bytesOfHex("01 00")) + commonRecords(kSqlDriver) +
         textRecord(0x500D, std::string("ODBC\0Main\0shop\0ann", 18)) + fieldAndIndexRecords() +
         taggedRecord(0x501C, TestRow(334)
                                  .number(0, 23)
                                  .word(4, 4)
                                  .word(6, 4)
                                  .number(8, 10)
                                  .word(12, 2)
                                  .text(14, "least")
                                  .number(78, 42));
}

constexpr DBTableSourceKind kEveryKind[] = {DBTableSourceKind::File, DBTableSourceKind::Dictionary,
                                            DBTableSourceKind::Directory, DBTableSourceKind::Server};

// A dictionary's file with table 7, which has the fields ID and NOTE, an index on ID, and on a server one
// parameter.
struct CatalogSourceTest : SourceTest {
  DictionaryMaker file;

  CatalogSourceTest() {
    file.add(DictFile::Tables, {{"PTableID", 7},
                                {"AliasName", "orders"},
                                {"HelpText", "Help"},
                                {"SesUserId", "ann"},
                                {"LocName", "orders.dbf"},
                                {"AbsLoc", "/data/"},
                                {"RelLoc", "near/"},
                                {"DbDllName", kXBaseDriver},
                                {"FileType", 1},
                                {"nParams", 1},
                                {"nFields", 2},
                                {"nIndexes", 1}});
    // Field 10 belongs to tables 6 and 8, whose rows lie around those of table 7, so a source that
    // read one row too many on either side would be caught by it.
    addMember(DictFile::TableFields, "PTableID", 6, "PFieldID", 10);
    addMember(DictFile::TableFields, "PTableID", 7, "PFieldID", 11);
    addMember(DictFile::TableFields, "PTableID", 7, "PFieldID", 12);
    addMember(DictFile::TableFields, "PTableID", 8, "PFieldID", 10);
    file.add(DictFile::Fields, {{"PFieldID", 10}, {"FieldName", "OTHER"}});
    file.add(DictFile::Fields, {{"PFieldID", 11},
                                {"FieldName", "ID"},
                                {"ValueType", 6},
                                {"NByteFld", 8},
                                {"Picture", "9999"},
                                {"NByteNtFld", 8}});
    file.add(
        DictFile::Fields,
        {{"PFieldID", 12}, {"FieldName", "NOTE"}, {"ValueType", 13}, {"NByteFld", 6}, {"NByteNtFld", 6}});
    addMember(DictFile::TableIndexes, "PTableID", 7, "PIdxFldID", 13);
    file.add(DictFile::Indexes,
             {{"PIndexID", 13}, {"IsValUniq", 1}, {"NIndexes", 1}, {"DfTagNam", "BY_ID"}, {"isAscnding", 1}});
    addMember(DictFile::IndexKeys, "PIndexID", 13, "PFieldID", 11);
    addMember(DictFile::TableParameters, "PTableID", 7, "PParamID", 14);
    file.add(DictFile::Parameters, {{"PParamID", 14}, {"ParamName", "least"}, {"PValueType", 4}});
    // A table whose ServerID is 3 takes its log-on from this row. Of the user's text, the part
    // before the line break counts.
    file.add(DictFile::LogOns,
             {{"PTableID", 3}, {"ServrName", "Main"}, {"DbName", "shop"}, {"UserId", "ann\nmore"}});
  }
  // Members of this fixture go before those of its base, so without this the catalog would outlive
  // the file it was opened from.
  ~CatalogSourceTest() { catalog.reset(); }
  void addMember(DictFile members, const char* ownerField, uint32_t owner, const char* memberField,
                 uint32_t member) {
    file.add(members, {{ownerField, owner}, {memberField, member}});
  }

  // Writes the rows as they stand now, so changes must come before the call. The catalog opened
  // earlier is replaced, and a source taken from it must not be used any more.
  DBTableSource& fromCatalog() {
    catalog = file.writeAndOpen();
    return *tables().FindTableByID(7);
  }
};

}  // namespace

TEST_CASE_FIXTURE(SourceTest, "Hand-made records of each kind are read, and written back as they were") {
  for (DBTableSourceKind kind : kEveryKind) {
    CAPTURE(int(kind));
    std::unique_ptr<DBTableSource> source;
    REQUIRE(readSource(handMadeSource(kind), source) == 0);
    CHECK(source->GetKind() == kind);
    CHECK(source->GetID() == 20);
    CHECK(source->GetTableName() == "Größen");
    CHECK(source->GetLocation().relativeFolder == "..\\data\\");
    CHECK(source->GetField(0).Describe() ==
          FieldDescription{"ID", FieldType::Number, 8, "", 2, 3, 4, 5, 8, 7});
    CHECK(source->GetIndex(0).Describe() ==
          IndexDescription{true, {0}, "", 0, 9, false, false, "sizes.mdx", "BY_ID", true, false});
    CHECK(hexOf(storedBytesOf(*source)) == hexOf(handMadeSource(kind)));
    if (auto* dictionary = dynamic_cast<DBDictionaryTableSource*>(source.get())) {
      CHECK(dictionary->Clone(20)->GetServerTableName() == "SIZES");
      CHECK(dictionary->GetDictLocation().fileName == "shop.ddf");
    }
    if (!source->IsServerSource()) continue;
    CHECK(source->GetLogOnInfo().database == "shop");
    CHECK(source->GetParameterList()->at(0).FormatValueText() == "42");
  }
  CHECK(catalog->NextId() == 101);  // None has been used up.
}

TEST_CASE_FIXTURE(SourceTest,
                  "Files count a text's bytes in its code page, and the text has room for them here") {
  // These bytes follow the type, and the replacement steps two bytes back to take that in as well.
  // Old and new are both 18 bytes, so the record's length stays right.
  const std::string numbers = bytesOfHex("08 00 01 00 02 00 03 00 04 00 05 00 08 00 07 00");
  std::string records = handMadeSource(DBTableSourceKind::File);
  // A text of seven bytes in the place of the number.
  records.replace(records.find(numbers) - 2, numbers.size() + 2,
                  bytesOfHex("0B 00 08 00 01 00 02 00 03 00 04 00 05 00 08 00 07 00"));
  std::unique_ptr<DBTableSource> source;
  REQUIRE(readSource(records, source) == 0);
  // The stored length 8 is seven bytes and a zero. One byte of code page 1252 can become three in
  // UTF-8, as the euro sign does, which makes 22 in all.
  CHECK(source->GetField(0).GetPhysFieldInfo().length == 7 * 3 + 1);
  CHECK(source->GetField(0).GetPhysFieldInfo().keyLength == 7 * 3 + 1);
  CHECK(hexOf(storedBytesOf(*source)) == hexOf(records));
}

TEST_CASE_FIXTURE(SourceTest, "Records that are cut, out of order or damaged are refused") {
  std::unique_ptr<DBTableSource> source;
  for (DBTableSourceKind kind : kEveryKind) {
    const std::string whole = handMadeSource(kind);
    // The shortest piece still has its tag, which readSource needs whole.
    for (size_t length = 2; length < whole.size(); ++length)
      CHECK(readSource(whole.substr(0, length), source) != 0);
  }
  const struct {
    const char *old, *changed;
    ErrorCode code;
  } cases[] = {
      {"0C 50", "0D 50", error::invalidTlvRecord},                          // another tag
      {"01 00 00 00 09 00", "11 00 00 00 09 00", error::invalidTlvRecord},  // 17 key fields
      {"17 00 00 00 04 00 04 00", "17 00 00 00 04 00 01 01",
       error::invalidTlvRecord},                                  // a value of 257 bytes
      {"4F 44 42 43 2E", "4E 4F 4E 45 2E", error::notSupported},  // a driver that is missing
  };
  for (const auto& c : cases) {
    CAPTURE(c.changed);
    std::string bytes = handMadeSource(DBTableSourceKind::Server);
    // Each case changes the first place where its bytes occur and keeps their number, so the
    // lengths in the record heads still hold and the changed value alone causes the refusal.
    bytes.replace(bytes.find(bytesOfHex(c.old)), bytesOfHex(c.old).size(), bytesOfHex(c.changed));
    CHECK(readSource(bytes, source) == c.code);
  }
}

TEST_CASE_FIXTURE(SourceTest, "The text of a parameter is stored in code page 1252, and no password at all") {
  std::unique_ptr<DBTableSource> source;
  REQUIRE(readSource(handMadeSource(DBTableSourceKind::Server), source) == 0);
  DBTableParameter& city = *dynamic_cast<DBServerTableSource&>(*source).GetParameter(0);
  city.valueType = SQLDataType::VarChar;
  city.value = std::string("Köln") + '\0';
  // A connection string may stand in the server's name, and its password is left out as well.
  REQUIRE(source->SetLogOnInfo({{.serverName = "DSN=Shop;PWD=sesame"}}) == 0);
  CHECK(storedBytesOf(*source).find("K\xF6ln") != std::string::npos);
  CHECK(storedBytesOf(*source).find("sesame") == std::string::npos);
  CHECK(savedAndRead(*source)->GetParameterList()->at(0).values.at(0).value == city.value);
}

TEST_CASE_FIXTURE(SourceTest, "What its record has no room for is not written") {
  std::unique_ptr<DBTableSource> source;
  REQUIRE(readSource(handMadeSource(DBTableSourceKind::Server), source) == 0);
  QMTLVDiskFile file(std::make_unique<QMMemFile>());
  DBTableParameter& least = *dynamic_cast<DBServerTableSource&>(*source).GetParameter(0);
  // The value has 256 bytes in its record, from 78 to 334, so one more is refused and the full 256
  // pass.
  least.value.resize(257);
  CHECK(source->WriteRecords(file) == error::notSupported);
  least.value.resize(256);
  CHECK(source->WriteRecords(file) == 0);
}

// Else a report on a dictionary with such a table could not be saved.
TEST_CASE_FIXTURE(SourceTest, "An index of very many columns is stored as one of the first sixteen") {
  for (const size_t columns : {16, 17}) {
    CAPTURE(columns);
    std::unique_ptr<DBTableSource> source;
    REQUIRE(readSource(handMadeSource(DBTableSourceKind::Server), source) == 0);
    PhysIndexInfo& index = source->GetIndex(0).GetPhysIndexInfo();
    // With seventeen columns the last one is dropped. Rows that differ in that column alone agree
    // in the sixteen stored, so the index cannot be called unique any longer.
    index.unique = true;
    index.keyFields.resize(columns, &source->GetField(0));
    const auto stored = savedAndRead(*source);
    CHECK(stored->GetIndex(0).GetKeyFieldCount() == 16);
    CHECK(stored->GetIndex(0).GetPhysIndexInfo().unique == (columns == 16));
  }
}

TEST_CASE_FIXTURE(CatalogSourceTest,
                  "A source takes its row of the catalog, and its lists when they are needed") {
  DBTableSource& source = fromCatalog();
  CHECK(source.GetKind() == DBTableSourceKind::File);
  CHECK(source.GetFullPath() == "/data/orders.dbf");
  CHECK(source.GetFieldCount() == 0);
  REQUIRE(source.LoadFieldsAndIndexes() == 0);
  // The second call adds nothing to the lists but counts as another user, so the first release
  // leaves 1 and the next 0; a release too many stays at 0.
  REQUIRE(source.LoadFieldsAndIndexes() == 0);
  REQUIRE(source.GetFieldCount() == 2);
  CHECK(source.FindFieldById(11)->GetPhysFieldInfo().description == "9999");
  CHECK(source.FindFieldByName("NOTE")->GetPhysFieldInfo().length == 10);  // An xBase memo is widened.
  CHECK(source.FindIndexById(13)->GetDescription() == "ID");
  for (uint32_t left : {1, 0, 0}) CHECK(source.ReleaseFieldsAndIndexes() == left);
}

TEST_CASE_FIXTURE(CatalogSourceTest, "The row tells the kind, and the version where the counts stand") {
  // doctest runs the whole test anew for each innermost subcase, with a new fixture, so a row
  // altered in one is whole again in the next.
  const auto set = [&](DictionaryMaker::Cell cell) {
    file.set(DictFile::Tables, 0, std::move(cell));
  };
  SUBCASE("a dictionary file") {
    set({"DictLoc1", "/all/shop.ddf"});
    set({"DictLoc2", "../all/"});
    const auto& source = dynamic_cast<DBDictionaryTableSource&>(fromCatalog());
    // The column SesUserId holds the table's name on the server here, but the user in the
    // directory below.
    CHECK(source.GetServerTableName() == "ann");
    CHECK(source.GetDictLocation().relativeFolder == "../all/");
  }
  SUBCASE("a directory") {
    set({"DirLoc1", "/all/shop.dir"});
    const auto& source = dynamic_cast<DBDirectoryTableSource&>(fromCatalog());
    CHECK(source.GetLocationPair()->user == "ann");
    CHECK(source.GetLocation().relativeFolder == "");
    CHECK(source.GetDirLocation().folder == "/all/");
  }
  SUBCASE("a server") {
    set({"ServerID", 3});
    set({"DbDllName", kSqlDriver});
    size_t parameterCount = 1;
    SUBCASE("version B") {}
    SUBCASE("version A") {
      file.set(DictFile::Header, 0, {"VerLetter", "A"});
      set({"nParams", 2});  // These are the fields,
      set({"nFields", 1});  // and these the indexes.
      parameterCount = 0;
    }
    const auto source = savedAndRead(fromCatalog());
    CHECK(source->GetLogOnInfo().userId == "ann");
    CHECK(source->GetParameterList()->size() == parameterCount);
    CHECK(source->GetField(1).GetPhysFieldInfo().length == 6);
    CHECK(source->GetIndexCount() == 1);
  }
}

TEST_CASE_FIXTURE(CatalogSourceTest, "A catalog that lacks a row leaves the source without lists") {
  for (DictFile table : {DictFile::TableFields, DictFile::Fields, DictFile::TableIndexes, DictFile::Indexes,
                         DictFile::IndexKeys}) {
    CAPTURE(int(table));
    // The middle one of the four member rows is that of field 12, and of the three fields that of
    // 11, so the row taken out is one that table 7 needs.
    const size_t middle = file.countRows(table) / 2;
    const DictionaryMaker::Row row = file.takeOut(table, middle);
    DBTableSource& source = fromCatalog();
    // A failed load must not count as done, so the second try has to fail as well.
    for (int time = 0; time < 2; ++time)
      CHECK(source.LoadFieldsAndIndexes() == error::dictionaryIntegrityError);
    QMTLVDiskFile written(std::make_unique<QMMemFile>());
    CHECK(source.WriteRecords(written) == error::dictionaryIntegrityError);
    CHECK(source.GetFieldCount() == 0);
    file.putBack(table, middle, row);
  }
  DBTableSource& whole = fromCatalog();
  CHECK(whole.LoadFieldsAndIndexes() == 0);
  CHECK(whole.GetFieldCount() == 2);
}
