// A dictionary's catalog in memory, as table sources need it, and what a host would describe.
//
//   TestCatalog catalog;
//   catalog.files[DictFile::Tables].rows.push_back(TestRow(1298).number(0, 7).text(4, "orders"));
//   auto source = DBTableSource::Create(DBTableSourceKind::File, catalog);
#pragma once
#include <map>

#include "database/dictionary/document.h"
#include "database/sources/table_source.h"

namespace vr {

// A row of a table file. It begins as zeros.
struct TestRow : std::string {
  explicit TestRow(size_t size) : std::string(size, '\0') {}
  TestRow& word(size_t offset, uint16_t);
  TestRow& number(size_t offset, uint32_t);
  TestRow& text(size_t offset, std::string_view);
};

struct TestTableFile final : DictTableFile {
  std::vector<std::string> rows;
  size_t current = 0;

  bool GetFirst() override;
  bool GetNext() override { return ++current < rows.size(); }
  bool Seek(uint32_t id) override;
  std::string_view GetRecord() const override { return rows.at(current); }
};

struct TestHostObject final : DictHostObject {
  using Properties = std::map<std::string, Value, std::less<>>;
  explicit TestHostObject(Properties properties = {}) : properties(std::move(properties)) {}
  std::shared_ptr<TestHostObject> add(const std::string& collection, Properties);

  std::optional<Value> GetProperty(std::string_view name) const override;
  std::optional<Items> GetItems(std::string_view collection) const override;

  Properties properties;
  std::map<std::string, Items, std::less<>> collections;
  std::string failing;  // The host fails when it is asked for this.
};

// It is its own list of sources, and has no document. The operations for these throw until a test derives
// its own.
class TestCatalog : public DictCatalog, public DBTableSourceOwner {
 public:
  virtual ~TestCatalog() = default;

  uint32_t NextId() override { return ++lastId; }
  void MarkModified() override { modified = true; }
  DictVersion GetVersion() const override { return version; }
  std::string GetBaseFolder() const override { return baseFolder; }
  DBTableSourceList& GetPhysicalTables() override;
  DictDocument* GetDocument() override { return nullptr; }
  bool OpenFieldFiles() override;
  void CloseFiles() override { --openFiles; }
  DictTableFile& GetTableFile(DictFile file) override { return files[file]; }
  const DictHostObject* GetDescriptionProvider() const override { return host.get(); }
  std::unique_ptr<DictTable> CreateFormulaTable(std::string_view name, std::string_view helpText) override;

  DictCatalog& GetCatalog() const override { return const_cast<TestCatalog&>(*this); }
  bool SetSessionOfSQLTables(DBSessionHandle, const DBLogOnTexts*) override;

  uint32_t lastId = 100;
  bool modified = false;
  DictVersion version{1, 1, 'B'};
  std::string baseFolder;
  std::map<DictFile, TestTableFile> files;
  std::shared_ptr<TestHostObject> host;
  int openFiles = 0;
  std::vector<DBSessionHandle> sharedSessions;  // The sources have asked for these to be passed on.
};

}  // namespace vr
