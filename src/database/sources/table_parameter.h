// A parameter of a table source that is a stored procedure, with its current value.
#pragma once
#include <string>

#include "database/drivers/sql_params.h"
#include "framework/base/error.h"
#include "framework/base/object.h"

namespace vr {

class DBTableSource;
class DictHostObject;
class QMTLVFile;

class DBTableParameter : public QMObjectWithID {
 public:
  static constexpr size_t kMostNameBytes = 63, kMostValueBytes = 256;

  // Takes the description's first value, if it has any. An id of 0 takes a new one from the catalog. Also:
  // CreateNew.
  DBTableParameter(DBTableSource& owner, const DBParamDesc&, uint32_t id);

  DBTableSource& GetOwner() const { return owner_; }
  DBParamDesc MakeParamDesc() const;

  std::string name;
  SQLDataType valueType = SQLDataType::Unknown;
  std::string value;  // These are bytes in the form of that type; there are none when it has no value.
  uint32_t columnSize = 0;
  uint16_t decimalDigits = 0;

  // ---- Stored forms. They fail as those of DBTableSource do.

  // A name or a value that is longer than the record has room for answers error::notSupported.
  ErrorCode WriteTagged(QMTLVFile&) const;
  ErrorCode ReadTagged(QMTLVFile&);
  ErrorCode LoadFromDictionaryRow(std::string_view row);
  ErrorCode ImportFromObject(const DictHostObject&);

 private:
  DBTableSource& owner_;
};

}  // namespace vr
