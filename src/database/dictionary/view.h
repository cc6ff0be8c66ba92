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
#include "database/dictionary/link.h"
#include "database/dictionary/table.h"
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
  // The setters mark the catalog as modified, as do all changes of the lists.
  void SetName(std::string_view);
  void SetHelpText(std::string_view);

  // The mark of all its fields (DictStoredField::GetFieldMode). When only what is used is saved, a view with
  // mode 0 is left out.
  uint16_t GetFieldMode() const { return fieldMode_; }
  virtual void SetFieldMode(uint16_t);
  // Drops the fields and links that rest on a physical table, before that goes.
  void ForgetSource(const DBTableSource&);

  // ---- The view's own tables and links, whatever the document shows. Look-ups answer null when they find
  // nothing.

  size_t GetOwnTableCount() const { return tables_.size(); }
  DictStoredTable& GetOwnTable(size_t position) const { return *tables_[position]; }
  DictStoredTable& AddTable(std::unique_ptr<DictStoredTable>);
  DictStoredTable& InsertTable(std::unique_ptr<DictStoredTable>, size_t position);
  std::unique_ptr<DictStoredTable> RemoveTable(DictTable&);  // Null when it is not the view's.
  virtual DictStoredTable* FindTableByName(std::string_view) const;
  virtual DictStoredTable* FindTableById(uint32_t) const;

  DictStoredLink& GetOwnLink(size_t position) const { return *links_[position]; }
  // The link is this view's from now on.
  DictStoredLink& InsertLink(std::unique_ptr<DictStoredLink>, size_t position);
  std::unique_ptr<DictStoredLink> TakeLink(size_t position);
  // Nothing here calls the next two.
  // How many links join the same two tables; the given one counts too.
  size_t CountSameLinks(const DictLink&) const;
  // How many links begin at the same table. Those that end at the same one too are left out or counted.
  enum class ToSameTable { Leave, Count };
  size_t CountLinksFrom(const DictLink&, ToSameTable) const;

  // ---- Stored queries and graphics. They are not written to records. The designer lists the queries;
  // only a load fills these lists.

  enum FileKind : uint8_t { Query, Graphic };
  const std::vector<DictStoredFile>& GetFiles(FileKind kind) const { return files_[kind]; }
  const DictStoredFile* FindFile(FileKind, std::string_view name) const;
  void InsertFile(FileKind, DictStoredFile, size_t position);
  void RemoveFile(FileKind, size_t position);
  void RenameFile(FileKind, size_t position, std::string_view name, std::string_view helpText);
  // Notes that the file lies elsewhere now. The catalog does not count as modified, since no other of its
  // files tells where this one lies.
  void MoveFile(FileKind, size_t position, const DBFileLocation&);
  // Computes anew how each of these files is reached from that folder.
  void UpdateRelativeLocations(std::string_view baseFolder);

  // ---- Stored forms. Whoever made the view drops it after a failure. Formulas compile when the catalog has
  // all its tables (DictStoredTable::CompileFormulas).

  // With the catalog's `saveUsedOnly`, tables and links that are not marked are left out. `withData` adds the
  // rows that a query has kept.
  virtual ErrorCode SaveToStream(QMTLVFile&, bool withData);
  // `followsReference`: whether a query may open the dictionary on which it is based. It becomes false when
  // that dictionary does not open.
  virtual ErrorCode LoadFromStream(QMTLVFile&, bool& followsReference);
  // From its row of the catalog's views, and what the other tables list for it.
  ErrorCode LoadFromCatalog(DictRow);
  // Which description a view is read from: that of a dictionary, or of one of its views.
  enum class HostKind { Dictionary, View };
  ErrorCode LoadFromHost(const DictHostObject&, HostKind);
  ErrorCode CompileFormulas() const;  // The formulas of all tables.

 protected:
  explicit DictView(DictStoredCatalog& catalog) : catalog_(catalog) {}
  void clearLists();  // Tables tell their dependents that they go.

  // The parts that a view and a query write alike. The first two answer what is to be written.
  std::vector<DictStoredTable*> tablesToSave() const;
  std::vector<DictStoredLink*> linksToSave() const;
  ErrorCode loadTables(QMTLVFile&, size_t count);
  ErrorCode loadLinks(QMTLVFile&, size_t count);  // Links that do not resolve are left out.

  DictStoredCatalog& catalog_;
  std::string name_, helpText_;
  uint16_t fieldMode_ = 0;
  std::vector<std::unique_ptr<DictStoredTable>> tables_;
  std::vector<std::unique_ptr<DictStoredLink>> links_;  // They refer to tables of this and of other views.

 private:
  void transferHead(RecordRun&, uint16_t& tableCount, uint16_t& linkCount);

  std::vector<DictStoredFile> files_[2];
};

// `Base` is DictDocument for a dictionary's view and DictQueryDocument for a query. Both are instantiated in
// view_document.cpp.
template <class Base>
class DictViewOf : public Base, public DictView {
 public:
  DictViewOf(DictStoredCatalog&, uint32_t id);  // Without an id it gets the catalog's next one.
  ~DictViewOf() override;

  DictDocument& AsDocument() final { return *this; }

  // ---- DictDocument
  DictCatalog& GetCatalog() const override;
  DictFieldManager& GetFieldManager() const override;
  size_t GetTableCount() const override { return tables_.size(); }
  DictTable& GetTable(size_t position) const override { return *tables_[position]; }
  std::vector<DBTableSource*> CollectTables() override;
  size_t GetLinkCount() const override { return links_.size(); }
  DictLink& GetLink(size_t position) const override { return *links_[position]; }
  DictLink& AddLink(const DictLinkDescription&) override;
  void RemoveLink(size_t position) override { TakeLink(position); }
  void RemoveAllLinks() override;
  DictField* FindFieldById(uint32_t fieldId, uint32_t tableId) override;
  DictField* FindFieldByQualifiedName(std::string_view) override;
  DictField* FindMatchingField(const DictField&) override;
  DictField* FindFieldOfFormerVersion(const DictField&) override;
};

using DictDictionaryView = DictViewOf<DictDocument>;
extern template class DictViewOf<DictDocument>;
extern template class DictViewOf<DictQueryDocument>;

}  // namespace vr
