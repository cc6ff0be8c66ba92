// A view of a catalog: the tables that it shows, their links, and the stored queries and graphics that it
// offers. A query document is a view too, so what both have in common is written once, as DictViewOf.
#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "database/access/file_location.h"
#include "database/dictionary/document.h"
#include "database/dictionary/files/row.h"
#include "framework/files/tlv_file.h"

namespace vr {

// A file with a query or a graphic, under a name. Also: DictQueryEntry, DictGraphicEntry.
struct DictStoredFile {
  uint32_t id = 0;
  std::string name, helpText;
  DBFileLocation location;
};

// A view as its catalog and its tables know it.
class DictView {
 public:
  virtual ~DictView() = default;
  virtual DictDocument& AsDocument() = 0;  // The same object.

  const std::string& GetName() const { return name_; }
  const std::string& GetHelpText() const { return helpText_; }
  // These mark the catalog as modified, as do all changes of the lists.
  void SetName(std::string_view);
  void SetHelpText(std::string_view);

  // The mode of all its fields. When only what is used is saved, a view with mode 0 is left out.
  uint16_t GetFieldMode() const { return fieldMode_; }
  void SetFieldMode(uint16_t);

  virtual void AddTable(std::unique_ptr<DictTable>) = 0;
  virtual std::unique_ptr<DictTable> RemoveTable(DictTable&) = 0;
  virtual DictTable* FindTableByName(std::string_view) = 0;  // Null when there is none.
  virtual DictTable* FindTableById(uint32_t) = 0;

  std::vector<DictStoredFile> queries, graphics;  // They are not written to records.
  // Takes the folders of the queries and graphics from the base folder anew.
  void UpdateRelativeLocations(std::string_view baseFolder);

  // ---- Stored forms. Whoever made the view drops it after a failure.

  // With the catalog's `saveUsedOnly`, tables and links that are not in use are left out.
  virtual ErrorCode SaveToStream(QMTLVFile&, bool withData) = 0;
  virtual ErrorCode LoadFromStream(QMTLVFile&, bool& followsReference) = 0;
  // From its row of the catalog's views, and what the other tables list for it.
  virtual ErrorCode LoadFromCatalog(DictRow) = 0;
  // From the description of a dictionary or of one of its views.
  virtual ErrorCode LoadFromHost(const DictHostObject&) = 0;

 protected:
  std::string name_, helpText_;
  uint16_t fieldMode_ = 0;
};

// `Base` is DictDocument for a dictionary's view and DictQueryDocument for a query. Both are instantiated in
// view.cpp.
template <class Base>
class DictViewOf : public Base, public DictView {
 public:
  DictViewOf(DictCatalog&, uint32_t id);  // Without an id it gets the catalog's next one.
  ~DictViewOf() override;

  DictDocument& AsDocument() final { return *this; }
  void AddTable(std::unique_ptr<DictTable>) override;
  std::unique_ptr<DictTable> RemoveTable(DictTable&) override;
  DictTable* FindTableByName(std::string_view) override;
  DictTable* FindTableById(uint32_t) override;

  ErrorCode SaveToStream(QMTLVFile&, bool withData) override;
  ErrorCode LoadFromStream(QMTLVFile&, bool& followsReference) override;
  ErrorCode LoadFromCatalog(DictRow) override;
  ErrorCode LoadFromHost(const DictHostObject&) override;

  // ---- DictDocument
  DictCatalog& GetCatalog() const override { return catalog_; }
  DictFieldManager& GetFieldManager() const override;
  size_t GetTableCount() const override { return tables_.size(); }
  DictTable& GetTable(size_t position) const override { return *tables_[position]; }
  std::vector<DBTableSource*> CollectTables() override;
  size_t GetLinkCount() const override { return links_.size(); }
  DictLink& GetLink(size_t position) const override { return *links_[position]; }
  DictLink& AddLink(const DictLinkDescription&) override;
  void RemoveLink(size_t position) override;
  void RemoveAllLinks() override;
  DictField* FindFieldById(uint32_t fieldId, uint32_t tableId) override;
  DictField* FindFieldByQualifiedName(std::string_view) override;
  DictField* FindMatchingField(const DictField&) override;

 protected:
  DictCatalog& catalog_;
  std::vector<std::unique_ptr<DictTable>> tables_;
  std::vector<std::unique_ptr<DictLink>> links_;  // They refer to the tables.
};

using DictDictionaryView = DictViewOf<DictDocument>;
extern template class DictViewOf<DictDocument>;
extern template class DictViewOf<DictQueryDocument>;

}  // namespace vr
