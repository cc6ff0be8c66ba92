#include "database/dictionary/files/table_engine.h"

#include "database/dictionary/files/row.h"
#include "database/dictionary/files/table_libraries.h"
#include "platform/ole/byte_reader.h"
#include "platform/window/message_box.h"
#include "platform/window/script.h"
#include "support/library_folders.h"
#include "support/xbase_tables.h"

using namespace vr;

namespace {

struct TableLibraries : TestLibraryFolders {
  TestFolder folder;
  Library other = install("other_xbase", "otherx.so"), btrieve = install("plain_btrieve", "wbtrv32.so");

  ~TableLibraries() {
    UnloadLibraries();
    CHECK(DialogScript::failures() == "");
    QMClearError();
  }
  void expectBox(std::string text) { DialogScript::answer(std::move(text), IDOK); }
  std::unique_ptr<DictTableEngine> newTable(const DictTableFormat& format, DictFile file) {
    auto table = format.makeEngine(layoutOf(file));
    REQUIRE(!table->Create(folder / "t.dbf"));
    REQUIRE(!table->Open(folder / "t.dbf", DictAccess::Write));
    return table;
  }
};

std::string numbers(uint32_t owner, uint16_t place) {
  std::string key;
  appendNumber(key, owner);
  appendNumber(key, place);
  return key;
}

// A row in which all other fields are 0 or empty.
std::string rowWith(DictFile file, std::initializer_list<std::pair<const char*, std::string>> texts,
                    uint32_t id = 0) {
  const DictTableLayout& layout = layoutOf(file);
  std::string row(layout.rowSize(), '\0');
  for (const auto& [name, text] : texts) row.replace(layout.offsetOf(layout.find(name)), text.size(), text);
  if (id) row.replace(0, 4, numbers(id, 0), 0, 4);
  return row;
}

}  // namespace

TEST_CASE_FIXTURE(TableLibraries, "Both kinds of tables find rows by their keys") {
  struct {
    DictSearch search;
    size_t tag;
    std::string key;
    uint32_t member;            // 0: there is no such row
    const char* box = nullptr;  // what the record manager of older tables says
  } const searches[] = {
      {DictSearch::First, 0, "", 70},
      {DictSearch::Next, 0, "", 90},
      {DictSearch::Next, 0, "", 80},
      {DictSearch::Next, 0, "", 0},
      {DictSearch::Equal, 0, numbers(2, 1), 80},
      {DictSearch::Equal, 0, numbers(2, 2), 0, "Key value not found"},
      {DictSearch::EqualOrGreater, 0, numbers(1, 1), 90},
      {DictSearch::Next, 0, "", 80},
      {DictSearch::EqualOrGreater, 0, numbers(3, 0), 0, "End-of-file"},
      {DictSearch::Equal, 2, std::string("\x5A\0\0\0", 4), 90},
      {DictSearch::StepFirst, 0, "", 80},
      {DictSearch::StepNext, 0, "", 70},
      {DictSearch::StepNext, 0, "", 90},
      {DictSearch::StepNext, 0, "", 0},
  };
  for (const DictTableFormat* format : {&kXbaseTables, &kBtrieveTables}) {
    CAPTURE(format->isXbase);
    auto table = newTable(*format, DictFile::TableParameters);
    for (auto [owner, member, place] : {std::array<uint32_t, 3>{2, 80, 1}, {1, 70, 0}, {2, 90, 0}}) {
      std::string row = numbers(owner, 0).substr(0, 4) + numbers(member, uint16_t(place));
      REQUIRE(!table->Insert(0, row));
    }
    for (const auto& [search, tag, key, member, box] : searches) {
      if (box && !format->isXbase) expectBox(box);
      std::string bytes;
      CHECK(table->Read(search, tag, key, bytes) == (member ? ErrorCode{} : error::endOfFile));
      if (member) CHECK(DictRow(DictFile::TableParameters, bytes).Number("PParamID") == member);
    }
    CHECK(!table->Close());
    removeFile(folder / "t.dbf");
  }
}

TEST_CASE_FIXTURE(TableLibraries, "Rows keep their texts and memos") {
  {
    auto header = newTable(kXbaseTables, DictFile::Header);
    std::string row;
    REQUIRE(!header->Insert(0, rowWith(DictFile::Header, {{"DictName", "Kunden \xFC"}, {"VerLetter", "B"}})));
    REQUIRE(!header->Read(DictSearch::First, 0, "", row));
    CHECK(DictRow(DictFile::Header, row).Text("DictName") == "Kunden ü");
    CHECK(DictRow(DictFile::Header, row).Text("VerLetter") == "B");
  }
  removeFile(folder / "t.dbf");
  for (auto [format, kept] : {std::pair{&kXbaseTables, 326}, {&kBtrieveTables, 255}}) {
    auto table = newTable(*format, DictFile::Parameters);
    const std::string value(326, 'v');
    std::string row;
    REQUIRE(!table->Insert(0, rowWith(DictFile::Parameters, {{"ParamValue", value}}, 7)));
    REQUIRE(!table->Read(DictSearch::First, 0, "", row));
    CHECK(row.size() == 405);
    CHECK(DictRow(DictFile::Parameters, row).Number("PParamID") == 7);
    CHECK(DictRow(DictFile::Parameters, row).Text("ParamValue") == value.substr(0, size_t(kept)));
    CHECK(!table->Close());
    removeFile(folder / "t.dbf");
  }
  // A memo that is longer than its place is cut.
  writeXBaseTable(folder / "t.dbf", {"FORMNAME C(65); FORMTEXT M; FIELDNAME C(65); HELPTEXT C(254)",
                                     {"all|sum|none|", "total|" + std::string(5000, 'x') + "|next|"}});
  auto formulas = kXbaseTables.makeEngine(layoutOf(DictFile::Formulas));
  std::string row;
  REQUIRE(!formulas->Open(folder / "t.dbf", DictAccess::Read));
  REQUIRE(!formulas->Read(DictSearch::Equal, 0, "total", row));
  CHECK(DictRow(DictFile::Formulas, row).Text("FormText") == std::string(1535, 'x'));
  CHECK(DictRow(DictFile::Formulas, row).Text("FieldName") == "next");
}

TEST_CASE_FIXTURE(TableLibraries, "A new xBase table has the tags of its layout") {
  const auto library = std::make_shared<XbaseAccessLibrary>("OTHERX.DLL");
  REQUIRE(!MakeXbaseTableEngine(layoutOf(DictFile::LinkFields), library)->Create(folder / "t.dbf"));
  CHECK(readFile(folder / "t.mdx") ==
        "DTblLkFNID 16 DTblLinkID FieldN\nDTblLinkID 8 DTblLinkID\nDPhyFldID 8 PFieldID\nDFormName 65 "
        "FormName\n");
  CHECK_FALSE(fileExists(folder / "t.dbt"));
}

TEST_CASE_FIXTURE(TableLibraries, "A table that cannot be opened says why, and can be opened later") {
  for (auto [format, message] : {std::pair{&kXbaseTables, "t.dbf\" cannot be opened."},
                                 {&kBtrieveTables, "Btrieve error: File not found."}}) {
    auto table = format->makeEngine(layoutOf(DictFile::TableParameters));
    expectBox(message);
    CHECK(table->Open(folder / "t.dbf", DictAccess::Read) == error::dictionaryIntegrityError);
    REQUIRE(!table->Create(folder / "t.dbf"));
    CHECK(!table->Open(folder / "t.dbf", DictAccess::Read));
    CHECK(!table->Close());
    removeFile(folder / "t.dbf");
  }
  CHECK(kBtrieveTables.makeEngine(layoutOf(DictFile::Views))->Create(folder / "t.dbf"));
}

TEST_CASE_FIXTURE(TableLibraries, "Results of the table libraries are shown") {
  struct {
    int32_t result;
    const char* message;
    bool goesOn;
  } const results[] = {{0, nullptr, true},
                       {5, "XBase Warning: result 5", true},
                       {-5, "XBase Error: result -5", false},
                       {XbaseAccessLibrary::kNotLoaded, "OTHERX.DLL", false},
                       {XbaseAccessLibrary::kNoEntry, "OTHERX.DLL", false}};
  XbaseAccessLibrary library("OTHERX.DLL");
  for (const auto& [result, message, goesOn] : results) {
    if (message) expectBox(message);
    CHECK(library.ReportResult(result) == goesOn);
  }
  for (auto [status, message] : {std::pair{1, "Btrieve error: Invalid operation."},
                                 {98, "Btrieve error: Internal transaction error."},
                                 {130, "Btrieve error: Unknown error."},
                                 {int(BtrieveLibrary::kNotLoaded), "WBTRV32.DLL"}}) {
    expectBox(message);
    BtrieveLibrary::Get()->ReportStatus(int16_t(status));
  }
}

TEST_CASE_FIXTURE(TableLibraries, "A table library that could not be loaded is there for the next table") {
  const auto create = [&] {
    return kXbaseTables.makeEngine(layoutOf(DictFile::Header))->Create(folder / "t.dbf");
  };
  UnloadLibraries();
  {
    const WithoutOwnLibraries away;
    expectBox("X2IXBSE.DLL");
    CHECK(create() == error::dictionaryIntegrityError);
  }
  CHECK(create() == 0);
}

TEST_CASE("A table library that is missing or lacks its beginning is not used") {
  TestLibraryFolders folders;
  CHECK(XbaseAccessLibrary("OTHERX.DLL").init(0) == XbaseAccessLibrary::kNotLoaded);
  CHECK(BtrieveLibrary().stop() == BtrieveLibrary::kNotLoaded);

  const Library others[] = {folders.install("plain_btrieve", "otherx.so"),
                            folders.install("other_xbase", "wbtrv32.so")};
  CHECK(XbaseAccessLibrary("OTHERX.DLL").Load() == error::libraryBindFailed);
  CHECK(QMGetCurrentError()->GetRootMessage().find("Missing function: 'XDBInitXbase'") != std::string::npos);
  CHECK(BtrieveLibrary().Load() == error::libraryBindFailed);
  CHECK(QMGetCurrentError()->GetRootMessage().find("WBTRV32.DLL") != std::string::npos);
  QMClearError();
}
