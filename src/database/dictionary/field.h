// The four kinds of columns that a dictionary or a query shows. In records, each begins with its id and goes
// on with its texts; numbers are 32 bits for ids and 16 for the others:
//
//   database     0x5026  id, physical field's id, aggregate, option word   0x5029 name   0x502A help text
//   formula      0x5027  id        0x5029 name   0x501E its formula's name with the "@"  0x502A help text
//   result       0x5040  id, type, offset in the row, length, 0            0x5029 name
//   expression   0x5037  id, 0     0x5029 name   0x502A help text          0x5038 its text
//
// Behind a field's records, 0x4028 may announce others (dictionary/records.h).
#pragma once
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "database/dictionary/document.h"
#include "database/dictionary/files/row.h"
#include "database/drivers/info_lib_driver.h"
#include "report/fields/field_reference.h"

namespace vr {

class DictStoredCatalog;
class DictStoredTable;
class RecordRun;

// What a query computes of a column.
enum class DictAggregate : uint16_t { None, Sum, Average, Maximum, Minimum, Count };

class DictStoredField : public DictField {
 public:
  // The table is null for the expressions of a query. Without an id the field gets the catalog's next one.
  DictStoredField(DictStoredCatalog&, DictStoredTable*, uint32_t id);
  ~DictStoredField() override;

  // An empty field of the kind whose records begin with this tag; null for any other tag.
  static std::unique_ptr<DictStoredField> CreateForTag(uint16_t tag, DictStoredTable&);

  // The name of the physical field or the formula that it shows, or else its own.
  virtual std::string GetSourceName() const { return GetName(); }

  // The field's mark: not 0 while a view that is being saved shows the field. What the field rests on is
  // marked as well.
  uint16_t GetFieldMode() const { return fieldMode_; }
  virtual void SetFieldMode(uint16_t mode) { fieldMode_ = mode; }

  uint16_t userType = 0;    // The dictionary's own, and not interpreted.
  uint16_t optionWord = 0;  // For the info library.
  DictAggregate aggregate = DictAggregate::None;

  // ---- Reading this field alone. A physical field has the rows of its table, a formula that needs no record
  // has a single one, and all others have none. Only tests read so: a report reads through the document
  // (documents/document_read.h).

  virtual ErrorCode OpenForReading() { return QMSetError(error::notSupported); }
  // A buffer that is too small for the field answers error::notSupported.
  virtual ErrorCode ReadNextRecord(std::span<std::byte> value, bool& isNull, bool& got);
  virtual void EndReading() {}

  // ---- Stored forms. A field is of no use after a load that failed. What it shows must be there already, or
  // the answer is error::dictionaryIntegrityError; a damaged record is error::invalidTlvRecord.

  ErrorCode SaveToStream(QMTLVFile&);
  ErrorCode LoadFromStream(QMTLVFile&);
  // Reads the field from its row of the catalog's fields.
  ErrorCode LoadFromCatalog(DictRow);
  // Reads the field from its description (dictionary/metadata.h).
  ErrorCode LoadFromHost(const DictHostObject&);
  // The values for browsing it, from the catalog's files or its description. Only dictionaries since version
  // 1.1 have them.
  ErrorCode LoadBrowseValues();
  ErrorCode LoadBrowseValuesFromHost(const DictHostObject&);

  // ---- DictField
  std::string GetName() const override { return name_; }
  void SetName(std::string_view) override;
  std::string GetHelpText() const override { return helpText_; }
  void SetHelpText(std::string_view) override;
  std::string GetReferenceName() const override { return GetQualifiedName(); }
  FieldType GetValueType() const override { return FieldType::String; }
  uint16_t GetLength() const override { return 0; }
  bool IsDatabaseField() const override { return false; }
  bool IsFormulaField() const override { return false; }
  bool IsWhileReadingRecords() const override { return true; }
  DictTable* GetTable() const override;
  DBTableField* GetPhysicalField() const override { return nullptr; }
  DBTableSource* GetSourceTable() const override { return nullptr; }
  void AddUse() override { ++uses_; }
  void ReleaseUse() override;
  bool IsInUse() const override { return uses_ > 0; }
  bool CollectSourceTables(std::vector<DBTableSource*>&) override { return false; }
  bool CollectSourceFields(std::vector<DBTableSource*>&) override { return false; }
  ErrorCode CopyValue(std::span<std::byte> buffer, uint16_t& length) override;
  ErrorCode CopyKeyValue(std::span<std::byte> buffer, uint16_t& length) override;
  ErrorCode GetMemoValue(const std::byte* slot, std::string& contents) override;
  std::vector<ValueBytes> GetBrowseValues() const override { return browseValues_; }

 protected:
  // Writes or reads the records of the kind.
  virtual void transfer(RecordRun&) = 0;
  // Finds what the field shows. Only fields in the tables of dictionaries override this.
  virtual ErrorCode findSource() { return 0; }
  virtual ErrorCode findSourceOfRow(DictRow&);
  virtual ErrorCode findSourceOfHost(const DictHostObject&);

  DictStoredCatalog& catalog_;
  DictStoredTable* table_;
  std::string name_, helpText_;

 private:
  friend class DictStoredTable;  // It sets the field's table.

  uint32_t uses_ = 0;
  uint16_t fieldMode_ = 0;
  std::vector<ValueBytes> browseValues_;  // In the order in which the dictionary has them.
};

// A field of a physical table.
class DictDatabaseField final : public DictStoredField {
 public:
  using DictStoredField::DictStoredField;  // An empty one, to be loaded.
  DictDatabaseField(DictStoredTable&, std::string_view name, std::string_view helpText, DBTableField&,
                    uint32_t id = 0);
  ~DictDatabaseField() override;

  void SetHelpText(std::string_view) override;
  std::string GetHelpText() const override;  // Without its own, that of the physical field.
  std::string GetSourceName() const override;
  void SetFieldMode(uint16_t) override;
  ErrorCode OpenForReading() override;
  ErrorCode ReadNextRecord(std::span<std::byte> value, bool& isNull, bool& got) override;
  void EndReading() override;

  std::string GetReferenceName() const override;
  FieldType GetValueType() const override;
  uint16_t GetLength() const override;
  bool IsDatabaseField() const override { return true; }
  DBTableField* GetPhysicalField() const override { return physical_; }
  DBTableSource* GetSourceTable() const override;
  bool CollectSourceTables(std::vector<DBTableSource*>&) override;
  bool CollectSourceFields(std::vector<DBTableSource*>&) override;
  ErrorCode CopyValue(std::span<std::byte> buffer, uint16_t& length) override;
  ErrorCode CopyKeyValue(std::span<std::byte> buffer, uint16_t& length) override;
  ErrorCode GetMemoValue(const std::byte* slot, std::string& contents) override;

 private:
  void transfer(RecordRun&) override;
  ErrorCode findSource() override;
  ErrorCode findSourceOfRow(DictRow&) override;
  ErrorCode findSourceOfHost(const DictHostObject&) override;
  ErrorCode show(DBTableField*);

  DBTableField* physical_ = nullptr;
  uint32_t physicalId_ = 0;  // As it is stored.
};

// A formula of the catalog's field manager.
class DictFormulaField final : public DictStoredField {
 public:
  using DictStoredField::DictStoredField;  // An empty one, to be loaded.
  DictFormulaField(DictStoredTable&, std::string_view name, RDFormulaFieldDefinition&, uint32_t id = 0);

  RDFormulaFieldDefinition* GetFormula() const;  // Null for one that is not loaded.
  ErrorCode Compile() const;                     // Unless it has compiled already.

  std::string GetSourceName() const override { return GetReferenceName(); }
  void SetFieldMode(uint16_t) override;
  ErrorCode OpenForReading() override;
  ErrorCode ReadNextRecord(std::span<std::byte> value, bool& isNull, bool& got) override;

  std::string GetReferenceName() const override;
  FieldType GetValueType() const override;
  uint16_t GetLength() const override;
  bool IsFormulaField() const override { return true; }
  bool IsWhileReadingRecords() const override;
  DBTableSource* GetSourceTable() const override;
  bool CollectSourceTables(std::vector<DBTableSource*>&) override;
  bool CollectSourceFields(std::vector<DBTableSource*>&) override;
  ErrorCode CopyValue(std::span<std::byte> buffer, uint16_t& length) override;

 private:
  void transfer(RecordRun&) override;
  ErrorCode findSource() override;
  ErrorCode findSourceOfRow(DictRow&) override;
  ErrorCode findSourceOfHost(const DictHostObject&) override;
  ErrorCode show(std::string_view formulaName);
  struct Rests;  // The formulas and fields on which this one rests.
  Rests findRests() const;

  FormulaReference formula_{nullptr};
  std::string formulaName_;  // As it is stored.
  mutable bool isCompiling_ = false;
  bool hasGivenRow_ = false;  // ReadNextRecord has given the formula's only row.
};

// A column of a query's result. Its table belongs to a query document, whose current row has the value.
class DictResultField final : public DictStoredField {
 public:
  using DictStoredField::DictStoredField;  // An empty one, to be loaded.
  DictResultField(DictStoredTable&, std::string_view name, const SavedDataField&);

  const SavedDataField& GetColumn() const { return column_; }
  void SetColumn(const SavedDataField& column) { column_ = column; }

  FieldType GetValueType() const override { return column_.type; }
  uint16_t GetLength() const override { return column_.length; }
  bool CollectSourceTables(std::vector<DBTableSource*>&) override { return true; }
  // A value that lies outside its row answers error::fileIntegrityError, and a buffer that is too small
  // error::notSupported.
  ErrorCode CopyValue(std::span<std::byte> buffer, uint16_t& length) override;
  ErrorCode GetMemoValue(const std::byte* slot, std::string& contents) override;

 private:
  struct Current {
    InfoLibQuery* query = nullptr;
    bool isNull = true;
    std::span<const std::byte> value;
  };
  ErrorCode findCurrent(Current&) const;
  void transfer(RecordRun&) override;

  SavedDataField column_;
};

// A column that the server computes for a query, which owns it.
class DictExpressionField final : public DictStoredField {
 public:
  // An empty one, to be loaded with its id.
  explicit DictExpressionField(DictStoredCatalog& catalog) : DictStoredField(catalog, nullptr, 1) {}
  using DictStoredField::DictStoredField;

  const std::string& GetExpression() const { return expression_; }
  void SetExpression(std::string_view text) { expression_ = text; }
  std::string GetReferenceName() const override { return "@" + GetName(); }

 private:
  void transfer(RecordRun&) override;

  std::string expression_;
};

}  // namespace vr
