#include "database/dictionary/files/unpacked_tables.h"

#include <map>

#include "framework/compressed_records.h"
#include "framework/files/memory_file.h"
#include "platform/ole/byte_reader.h"
#include "support/folder.h"

using namespace vr;

namespace {

// Keeps the rows of a table one after the other, already in the order of their keys.
class PlainEngine final : public DictTableEngine {
 public:
  explicit PlainEngine(const DictTableLayout& layout) : layout_(layout) {}

  ErrorCode Create(const std::string& path) override {
    for (std::string extension : {"dbf", "mdx", "dbt"})
      if (extension != "dbt" || layout_.hasMemo()) writeFile(path.substr(0, path.size() - 3) + extension, "");
    return 0;
  }
  ErrorCode Open(const std::string& path, DictAccess) override {
    REQUIRE(!isOpen_);
    rows_ = readFile(path);
    if (rows_ == "damaged") return QMSetError(error::dictionaryIntegrityError);
    isOpen_ = true;
    return 0;
  }
  ErrorCode Close() override {
    REQUIRE(isOpen_);
    isOpen_ = false;
    return 0;
  }
  ErrorCode Read(DictSearch search, size_t, std::string_view key, std::string& row) override {
    next_ = search == DictSearch::Next ? next_ + 1 : 0;
    const auto at = [this] {
      return std::string_view(rows_).substr(next_ * layout_.rowSize());
    };
    const bool seeks = search == DictSearch::EqualOrGreater;
    while (seeks && next_ * layout_.rowSize() < rows_.size() && at().substr(0, 4) < key.substr(0, 4)) ++next_;
    if (next_ * layout_.rowSize() >= rows_.size()) return QMSetError(error::endOfFile);
    row = at().substr(0, layout_.rowSize());
    return 0;
  }
  ErrorCode Insert(size_t, std::string_view) override { return 0; }

 private:
  const DictTableLayout& layout_;
  std::string rows_;
  size_t next_ = 0;
  bool isOpen_ = false;
};

std::unique_ptr<DictTableEngine> makePlainEngine(const DictTableLayout& layout) {
  return std::make_unique<PlainEngine>(layout);
}
constexpr DictTableFormat kPlainXbase{makePlainEngine, true}, kPlainBtrieve{makePlainEngine, false};

std::string memberRows(std::initializer_list<std::array<uint32_t, 3>> rows) {
  std::string bytes;
  for (const auto& [owner, member, place] : rows) {
    appendNumber(bytes, owner);
    appendNumber(bytes, member);
    appendNumber(bytes, uint16_t(place));
  }
  return bytes;
}

// The tags of a dictionary's file in their order.
std::vector<uint16_t> tagsOf(bool isXbase) {
  std::vector<uint16_t> numbers{0, 1, 2, 4, 5, 6, 7};
  for (uint16_t n = 9; n <= 25; ++n) numbers.push_back(n);
  if (isXbase) numbers.insert(numbers.end(), {28, 29});
  std::vector<uint16_t> tags;
  for (uint16_t n : numbers) tags.push_back(0x4000 + n);
  if (!isXbase) return tags;
  for (uint16_t n : numbers) {
    tags.push_back(0x6000 + n);
    if (n == 23) tags.push_back(0x7001);
    if (n == 24) tags.push_back(0x7000);
    if (n == 28) tags.push_back(0x7002);
  }
  return tags;
}

struct DictionaryFile {
  TestFolder folder;
  std::string path = folder / "orders.dc5";
  std::map<uint16_t, std::string> contents{
      {0x4002, memberRows({{1, 30, 0}, {2, 10, 0}, {2, 20, 1}, {4, 20, 0}})}};  // tables of views

  void write(const std::vector<uint16_t>& tags) {
    std::unique_ptr<QMTLVFile> records;
    REQUIRE(!QMOpenDiskFile(path, CFile::modeCreate | CFile::modeReadWrite, records));
    for (uint16_t tag : tags) {
      QMMemFile file(contents.contains(tag) ? contents[tag] : "rows of " + std::to_string(tag));
      REQUIRE(!CompressToRecords(*records, tag, file));
    }
    REQUIRE(!records->Close());
  }
};

}  // namespace

TEST_CASE("A dictionary's file is unpacked for reading, and leaves nothing behind") {
  DictionaryFile file;
  file.write(tagsOf(true));
  std::string unpacked;
  {
    DictUnpackedTables tables(kPlainXbase);
    REQUIRE(!tables.Unpack(file.path));
    unpacked = tables[DictFile::Formulas].GetPath(".dbt");
    CHECK(readFile(unpacked) == "rows of 28673");
    CHECK(readFile(tables[DictFile::BrowseValues].GetPath(".mdx")) == "rows of 24605");

    DictUnpackedTable& members = tables[DictFile::ViewTables];
    CHECK_FALSE(members.GetFirst());  // It is not open.
    REQUIRE(!tables.Open(DictFileSet::View));
    CHECK(members.Seek(2));
    CHECK(members.GetRow().Number("VTableID") == 10);
    CHECK(members.GetNext());
    CHECK(members.GetRow().Number("VTableID") == 20);
    CHECK(members.GetRow().Number("TableN") == 1);
    CHECK_FALSE(members.Seek(3));
    CHECK(members.GetRecord().empty());
    CHECK(members.Read(DictSearch::First, members.GetLayout().tags.size()) == error::endOfFile);

    DictRow row = members.GetRow();
    CHECK(row.Number("NoSuchField") == 0);
    CHECK(row.Result() == error::dictionaryIntegrityError);
  }
  CHECK_FALSE(fileExists(unpacked));
}

TEST_CASE("Tables that a dictionary's file lacks are made, or refuse it") {
  struct {
    const char* lack;
    bool isXbase;
    std::vector<uint16_t> missing;
    ErrorCode result;
    std::vector<DictFile> empty = {};
  } cases[] = {
      {"nothing", true, {}, 0},
      {"parameters", false, {0x4018, 0x4019}, 0, {DictFile::Parameters, DictFile::TableParameters}},
      {"parameters", true, {0x4018, 0x6018, 0x7000}, 0, {DictFile::Parameters}},
      {"the index of parameters", true, {0x6018}, 0, {DictFile::Parameters}},
      {"security", true, {0x401C, 0x601C, 0x7002}, 0, {DictFile::Security}},
      {"the index of security entries", true, {0x601C}, error::dictionaryIntegrityError},
      {"a view's tables", false, {0x4002}, error::dictionaryIntegrityError},
      {"queries", true, {0x4009}, error::dictionaryIntegrityError},
      {"the memos of formulas", true, {0x7001}, error::dictionaryIntegrityError},
      {"browse values", true, {0x401D}, error::dictionaryIntegrityError},
      {"the index of browse values", true, {0x601D}, error::dictionaryIntegrityError},
  };
  for (const auto& [lack, isXbase, missing, result, empty] : cases) {
    INFO(lack);
    DictionaryFile file;
    std::vector<uint16_t> tags = tagsOf(isXbase);
    std::erase_if(tags, [&](uint16_t tag) { return std::ranges::count(missing, tag); });
    file.write(tags);
    DictUnpackedTables tables(isXbase ? kPlainXbase : kPlainBtrieve);
    CHECK(tables.Unpack(file.path) == result);
    if (result) continue;
    REQUIRE(!tables.OpenFieldFiles());
    for (DictFile table : {DictFile::Parameters, DictFile::TableParameters, DictFile::Security})
      if (isXbase || table != DictFile::Security)
        CHECK(tables[table].GetFirst() == !std::ranges::count(empty, table));
  }
}

TEST_CASE("A dictionary's file in another order, cut or damaged is refused") {
  DictionaryFile file;
  std::vector<uint16_t> tags = tagsOf(true);
  std::swap(tags[3], tags[4]);
  file.write(tags);
  CHECK(DictUnpackedTables(kPlainXbase).Unpack(file.path) == error::dictionaryIntegrityError);

  file.write(tagsOf(true));
  const std::string whole = readFile(file.path);
  for (size_t size = 0; size < whole.size(); size += 61) {
    writeFile(file.path, whole.substr(0, size));
    CHECK(DictUnpackedTables(kPlainXbase).Unpack(file.path));
  }
  CHECK(DictUnpackedTables(kPlainXbase).Unpack(file.folder / "none.dc5"));
}

TEST_CASE("Tables of a dictionary are open until the last one who needs them closes them") {
  DictionaryFile file;
  file.contents[0x4011] = "damaged";  // log-ons, the second of the physical tables
  file.write(tagsOf(true));
  DictUnpackedTables tables(kPlainXbase);
  REQUIRE(!tables.Unpack(file.path));
  DictUnpackedTable& members = tables[DictFile::ViewTables];

  REQUIRE(!tables.Open(DictFileSet::View));
  REQUIRE(!members.Open());
  tables.Close(DictFileSet::View);
  CHECK(members.GetFirst());
  CHECK(!members.Close());
  CHECK_FALSE(members.GetFirst());
  CHECK(!members.Close());

  CHECK(tables.Open(DictFileSet::Physical) == error::dictionaryIntegrityError);
  CHECK_FALSE(tables[DictFile::Tables].GetFirst());
  CHECK(!tables.OpenFieldFiles());
  CHECK(tables[DictFile::Indexes].GetFirst());
}
