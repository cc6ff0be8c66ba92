// A small dictionary over tables of our real drivers. What fails here throws the error's chain.
//
//   TestDocument document;
//   document.addFile("orders", folder / "orders.dbf");
//   document.addServerTable("customers", sqliteLogOn(path)).shownName = "Clients";
//   document.link({"orders.customer", "Clients.id"});
//   document.addFormula("twice", "{orders.id} * 2");  // It is the field "Formulas.twice".
//   database.SetDocument(&document);                  // The database ends first.
//
// Fields have the names of their physical fields in lower case, and formulas name them as the document does.
#pragma once
#include "database/documents/field_manager.h"
#include "database/documents/source_list.h"
#include "support/linked_tables.h"
#include "support/test_catalog.h"

namespace vr {

// A catalog with a real list of tables.
class TestDocumentCatalog final : public TestCatalog {
 public:
  DBTableSourceList& GetPhysicalTables() override { return tables; }
  DictDocument* GetDocument() override { return document; }
  std::unique_ptr<DictTable> CreateFormulaTable(std::string_view name, std::string_view helpText) override;

  DBTableSourceList tables{*this};
  DictDocument* document = nullptr;
};

// A field without a value. Those of tables, of formulas and of queries derive from it.
class TestDictField : public DictField {
 public:
  TestDictField(uint32_t id, DictTable& table, std::string name)
      : DictField(id), table_(table), name_(name) {}

  std::string GetName() const override { return name_; }
  void SetName(std::string_view name) override { name_ = name; }
  std::string GetHelpText() const override { return helpText_; }
  void SetHelpText(std::string_view text) override { helpText_ = text; }
  std::string GetReferenceName() const override { return GetQualifiedName(); }
  DictTable* GetTable() const override { return &table_; }
  DBTableField* GetPhysicalField() const override { return nullptr; }
  DBTableSource* GetSourceTable() const override { return nullptr; }
  bool IsDatabaseField() const override { return GetPhysicalField(); }
  bool IsFormulaField() const override { return false; }
  bool IsWhileReadingRecords() const override { return true; }

  void AddUse() override { ++uses; }
  void ReleaseUse() override { --uses; }
  bool IsInUse() const override { return uses > 0; }
  bool CollectSourceTables(std::vector<DBTableSource*>&) override { return true; }
  bool CollectSourceFields(std::vector<DBTableSource*>& tables) override {
    return CollectSourceTables(tables);
  }
  ErrorCode CopyKeyValue(std::span<std::byte> to, uint16_t& length) override { return CopyValue(to, length); }
  ErrorCode GetMemoValue(const std::byte*, std::string&) override { return QMSetError(error::notSupported); }
  std::vector<ValueBytes> GetBrowseValues() const override { return browseValues; }

  int uses = 0;
  std::vector<ValueBytes> browseValues;

 private:
  DictTable& table_;
  std::string name_, helpText_;
};

class TestDictTable final : public DictTable {
 public:
  // It shows every field of the physical table, which may be null.
  TestDictTable(TestCatalog&, std::string name, DBTableSource*);

  std::string GetName() const override { return shownName; }
  DBTableSource* GetPhysicalTable() const override { return source_; }
  void SetView(DictDocument* document) override { view = document; }
  bool Open() override { return ++openCount > 0; }
  void Close() override { --openCount; }
  size_t GetFieldCount() const override { return fields.size(); }
  DictField& GetField(size_t position) const override { return *fields[position]; }
  std::vector<DBTableItemIndex> BuildIndexList() override;
  DictField& AddFormulaField(std::string_view name, RDFormulaFieldDefinition&) override;
  std::unique_ptr<DictField> RemoveField(DictField&) override;

  std::string shownName;
  std::vector<std::unique_ptr<TestDictField>> fields;
  DictDocument* view = nullptr;
  int openCount = 0;

 private:
  TestCatalog& catalog_;
  DBTableSource* const source_;
};

class TestDictLink final : public DictLink {
 public:
  explicit TestDictLink(DictLinkDescription description) : DictLink(0), made(std::move(description)) {}

  bool Open() override { return ++openCount > 0; }
  void Close() override { --openCount; }
  DictTable* GetFromTable() const override { return made.from; }
  DictTable* GetToTable() const override { return made.to; }
  DBTableSource* GetFromPhysicalTable() const override { return made.fromFields.at(0)->GetSourceTable(); }
  DBTableSource* GetToPhysicalTable() const override { return made.to->GetPhysicalTable(); }
  std::span<DictField* const> GetFromFieldArray() const override { return made.fromFields; }
  std::span<DBTableIndex* const> GetToIndexArray() const override { return made.toIndexes; }
  DBLookupType GetLookupType() const override { return made.lookupType; }
  bool GetPartialMatch() const override { return made.partialMatch; }
  SQLJoinType GetJoinType() const override { return made.joinType; }

  DictLinkDescription made;
  int openCount = 0;
};

// What a dictionary and a query have in common. `Base` is DictDocument or DictQueryDocument.
template <class Base>
class TestDocumentOf : public Base {
 public:
  explicit TestDocumentOf(uint32_t id = 7);
  ~TestDocumentOf() override;

  // Without a location, the table has its alias for a name.
  TestDictTable& addServerTable(const std::string& alias, DBServerLogOn, const std::string& location = {});
  TestDictTable& addFile(const std::string& alias, const std::string& path);
  RDFormulaFieldDefinition& addFormula(const std::string& name, const std::string& text);
  void link(const TestLink&);  // Each to-field needs an index of its own.
  TestDictField& field(std::string_view qualifiedName);

  DictCatalog& GetCatalog() const override { return const_cast<TestDocumentCatalog&>(catalog); }
  DictFieldManager& GetFieldManager() const override { return *manager_; }
  size_t GetTableCount() const override;  // The formula table is the last, when it has a field.
  DictTable& GetTable(size_t position) const override;
  std::vector<DBTableSource*> CollectTables() override;
  size_t GetLinkCount() const override { return links.size(); }
  DictLink& GetLink(size_t position) const override { return *links[position]; }
  DictLink& AddLink(const DictLinkDescription&) override;
  void RemoveLink(size_t position) override { links.erase(links.begin() + position); }
  void RemoveAllLinks() override { links.clear(); }
  DictField* FindFieldById(uint32_t fieldId, uint32_t tableId) override;
  DictField* FindFieldByQualifiedName(std::string_view) override;
  DictField* FindMatchingField(const DictField&) override;

  TestDocumentCatalog catalog;
  std::vector<std::unique_ptr<TestDictTable>> tables;
  std::vector<std::unique_ptr<TestDictLink>> links;

 private:
  TestDictTable& addSource(const std::string& alias, const DBDataFileRequest&);

  std::unique_ptr<DictFieldManager> manager_;
};

using TestDocument = TestDocumentOf<DictDocument>;

}  // namespace vr
