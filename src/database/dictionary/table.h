// A table as a dictionary presents it: its names, and the fields that it shows.
#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "database/dictionary/field.h"

namespace vr {

class DictStoredTable final : public DictTable {
 public:
  // Without an id it gets the catalog's next one. The document is the view that the table belongs to; the
  // table of the catalog's formulas has none at first.
  DictStoredTable(DictStoredCatalog&, DictDocument*, std::string_view name = {},
                  std::string_view helpText = {}, uint32_t id = 0);
  // Shows every field of a physical table. GetPhysicalTable answers that table only in the master view, which
  // has all tables of the catalog.
  static std::unique_ptr<DictStoredTable> CreateFromSource(DictStoredCatalog&, DictDocument&, DBTableSource&,
                                                           uint32_t id = 0);
  ~DictStoredTable() override;

  DictStoredCatalog& GetCatalog() const { return catalog_; }
  DictDocument* GetView() const { return view_; }
  // Renaming also gives the physical table that alias, and that help text.
  void SetName(std::string_view);
  void SetHelpText(std::string_view);
  std::string GetHelpText() const;  // Without its own, that of the physical table.

  // ---- The fields. These are the table's concrete ones; look-ups answer null when they find nothing.

  DictStoredField& GetStoredField(size_t position) const { return *fields_[position]; }
  std::optional<size_t> FindPosition(const DictField&) const;
  DictStoredField* FindFieldById(uint32_t) const;
  DictStoredField* FindFieldByPhysicalId(uint32_t) const;
  DictStoredField* FindFieldByPhysicalField(const DBTableField&) const;
  DictStoredField& AddField(
      std::unique_ptr<DictStoredField>);  // At the end. The field's table is now this one.
  DictStoredField& InsertField(std::unique_ptr<DictStoredField>, size_t position);

  // Marks every field (DictStoredField::SetFieldMode).
  void SetFieldMode(uint16_t);
  // Whether a field of it or of its physical table is marked.
  bool IsMarked() const;

  // ---- Stored forms. A table is of no use after a load that failed; those fail as the loads of fields do.

  // With the catalog's `saveUsedOnly`, a table without a physical one leaves out the fields that are not
  // marked; any leaves out formulas that the catalog does not write.
  ErrorCode SaveToStream(QMTLVFile&);
  ErrorCode LoadFromStream(QMTLVFile&);
  // From its row of the catalog's tables. The fields are read when the table is first opened. A formula that
  // does not compile is left out then, which the user is told.
  ErrorCode LoadFromCatalog(DictRow);
  // The same from the description of a table, or of one in a view, which has no physical table.
  ErrorCode LoadFromHost(std::shared_ptr<const DictHostObject>, bool inView);
  // A formula may name fields of tables that are read later, so they compile when all are there. The first
  // that does not compile gives the answer.
  ErrorCode CompileFormulas() const;

  // ---- DictTable
  std::string GetName() const override { return name_; }
  std::string GetDescription() const override { return GetHelpText(); }
  DBTableSource* GetPhysicalTable() const override { return physical_; }
  void SetView(DictDocument* view) override { view_ = view; }
  bool Open() override;
  void Close() override;
  size_t GetFieldCount() const override { return fields_.size(); }
  DictField& GetField(size_t position) const override { return *fields_[position]; }
  DictField& AddFormulaField(std::string_view name, RDFormulaFieldDefinition&) override;
  std::unique_ptr<DictField> RemoveField(DictField&) override;
  std::vector<DBTableItemIndex> BuildIndexList() override;

 private:
  template <class Holds>
  DictStoredField* findField(Holds) const;
  void dropFields(size_t left);

  ErrorCode loadFields();
  void createFieldsFromSource(DBTableSource&);
  ErrorCode loadFieldsFromCatalog();
  ErrorCode readFieldRows();
  ErrorCode loadFieldsFromHost();
  template <class Load>
  ErrorCode appendField(bool isFormula, Load);
  void leaveOutFaultyFormulas();
  void tellOfFaultyFormulas();  // Once, and only when messages are allowed.

  bool isWritten(const DictStoredField&) const;
  ErrorCode writeRecords(QMTLVFile&);
  void transferHead(RecordRun&, uint32_t& physicalId, uint16_t& fieldCount);

  DictStoredCatalog& catalog_;
  DictDocument* view_;
  std::string name_, helpText_;
  DBTableSource* physical_ = nullptr;
  std::vector<std::unique_ptr<DictStoredField>> fields_;
  size_t declaredFieldCount_ = 0;  // How many it is known to have, before they are loaded.
  uint32_t openCount_ = 0;
  std::string faultyFormulas_;  // Formulas that the user has not been told of yet, a line for each.
  std::shared_ptr<const DictHostObject> description_;  // The fields are loaded from there.
};

}  // namespace vr
