// An index of a table source: key fields of that table, or an expression with the length of its keys.
#pragma once
#include <string>
#include <vector>

#include "database/drivers/description_api.h"
#include "framework/base/error.h"
#include "framework/base/object.h"

namespace vr {

class DBTableField;
class DBTableSource;
class DictHostObject;
class DictTableFile;
class QMTLVFile;

// The members mean what those of DriverIndexRecord do. The key fields belong to the table.
struct PhysIndexInfo {
  bool unique = false;
  std::vector<DBTableField*> keyFields;
  std::string expression;
  uint16_t expressionLength = 0, indexType = 0;
  bool defaultFile = false, defaultTag = false;
  std::string fileName, tagName;
  bool ascending = false, caseSensitive = false;
};

class DBTableIndex : public QMObjectWithID {
 public:
  static constexpr size_t kMostStoredKeyFields = 16;

  // An id of 0 takes a new one from the catalog. The positions of the key fields must be the table's. Also:
  // CreateNew.
  DBTableIndex(DBTableSource& owner, const IndexDescription&, uint32_t id);

  DBTableSource& GetOwner() const { return *owner_; }
  void SetOwner(DBTableSource& owner) { owner_ = &owner; }
  PhysIndexInfo& GetPhysIndexInfo() { return info_; }
  const PhysIndexInfo& GetPhysIndexInfo() const { return info_; }
  IndexDescription Describe() const;  // The index as a driver is told of it.

  // The expression, or else the names of the key fields with ", " between them.
  std::string GetDescription() const;
  // The length of the expression's keys, or else the sum of the key fields' second lengths.
  uint32_t GetKeyLength() const;
  size_t GetKeyFieldCount() const { return info_.keyFields.size(); }
  DBTableField* GetKeyField(size_t position) const;  // Null behind the last one.

  // ---- Stored forms. They fail as those of DBTableSource do. A key field that the table lacks is left out.

  // Of more key fields, the first kMostStoredKeyFields are stored.
  ErrorCode WriteTagged(QMTLVFile&) const;
  ErrorCode ReadTagged(QMTLVFile&);
  ErrorCode LoadFromDictionaryRows(std::string_view row, DictTableFile& keys);
  ErrorCode ImportFromObject(const DictHostObject&);

 private:
  DBTableSource* owner_;
  PhysIndexInfo info_;
};

}  // namespace vr
