// A field of a table source: what the driver said of it, and where a read puts its value.
#pragma once
#include <span>
#include <string>

#include "database/drivers/description_api.h"
#include "framework/base/error.h"
#include "framework/base/object.h"

namespace vr {

class DBTableSource;
class DictHostObject;
class QMTLVFile;

// `keyLength` is the length of the field's second form, and `description` the driver's text. The places in a
// record are not kept here but in the field. Also: PhysFieldType.
struct PhysFieldInfo : FieldDescription {
  std::string tableName;
  TableKind tableType = TableKind::Recurring;
};

// Where a read puts a field in one of its table's two records.
struct DBReadPlace {
  bool selected = false;
  uint16_t index = 0;  // It counts the selected fields.
  uint16_t offset = 0;
  uint16_t length = 0;  // A long text among many others has less room than its field asks for.
};

class DBTableField : public QMObjectWithID {
 public:
  // An id of 0 takes a new one from the catalog. Also: CreateNew.
  DBTableField(DBTableSource& owner, PhysFieldInfo, uint32_t id);

  DBTableSource& GetOwner() const { return *owner_; }
  void SetOwner(DBTableSource&);  // The field takes that table's name.
  PhysFieldInfo& GetPhysFieldInfo() { return info_; }
  const PhysFieldInfo& GetPhysFieldInfo() const { return info_; }
  const std::string& GetName() const { return info_.name; }
  std::string GetQualifiedName() const;  // "table.field"
  // The field as a driver is told of it, with its places in the two records. Also: FillFieldRecord.
  FieldDescription Describe() const;

  void AddUse() { ++useCount_; }
  uint32_t ReleaseUse();  // Answers how many uses are left.

  uint16_t GetKeyLength() const;  // of its second form in a record; stored descriptions may have less

  DBReadPlace flat, second;  // The table sets them when it lays its records out.
  std::string fileLocation;  // A file that belongs to the field. Dictionaries keep its help text here.
  uint16_t extraWord = 0;    // It is not 0 while the field is marked as in use, and is not stored.

  // ---- The value in the table's current record

  // A null gives zeros and a length of 0; a field that is not selected gives that length alone. A buffer that
  // is too small for the field answers error::notSupported.
  ErrorCode GetValue(std::span<std::byte> buffer, uint16_t& length) const;
  ErrorCode GetSecondValue(std::span<std::byte> buffer, uint16_t& length) const;
  // The pointer is null for a null. A field that is not selected answers
  // error::fileNotOpenedAt.
  ErrorCode GetValuePointer(const std::byte*& value) const;

  // ---- Reading this field alone. The table must not be read otherwise meanwhile.

  // Opens the table. After a failure it is closed again.
  ErrorCode OpenForReading();
  // A buffer that is too small for the field answers error::notSupported.
  ErrorCode ReadNextRecord(std::span<std::byte> value, bool& isNull, bool& got);
  void EndReading();

  // ---- Stored forms. They fail as those of DBTableSource do.

  ErrorCode WriteTagged(QMTLVFile&) const;
  ErrorCode ReadTagged(QMTLVFile&);
  ErrorCode LoadFromDictionaryRow(std::string_view row);
  ErrorCode ImportFromObject(const DictHostObject&);

 private:
  DBTableSource* owner_;
  PhysFieldInfo info_;
  uint32_t useCount_ = 0;
};

}  // namespace vr
