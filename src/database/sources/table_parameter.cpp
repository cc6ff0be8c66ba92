// A stored parameter is one record:
//
//   0x501C   id (32 bits), type, length of the value (16 each), column size (32), decimal digits (16),
//            name (64 bytes), value (256 bytes)
//
// A dictionary has the same in a row of its parameters' file (DictFile::Parameters), in another order.
#include "database/sources/table_parameter.h"

#include "database/access/stored_text.h"
#include "database/sources/host_description.h"
#include "database/sources/record_run.h"
#include "database/sources/table_source.h"
#include "framework/base/text.h"

namespace vr {
namespace {

struct StoredParameter {
  uint32_t id = 0;
  SQLDataType type = SQLDataType::Unknown;
  uint16_t valueLength = 0;
  uint32_t columnSize = 0;
  uint16_t decimalDigits = 0;
  std::array<char, DBTableParameter::kMostNameBytes + 1> name{};
  std::array<char, DBTableParameter::kMostValueBytes> value{};

  ErrorCode Transfer(RecordRun run) {
    run.Numbers(0x501C, id, type, valueLength, columnSize, decimalDigits, name, value);
    if (valueLength > value.size()) run.Refuse();
    return run.Result();
  }
};

}  // namespace

DBTableParameter::DBTableParameter(DBTableSource& owner, const DBParamDesc& description, uint32_t id)
    : QMObjectWithID(owner.IdOrNew(id)),
      name(description.name),
      valueType(description.sqlType),
      value(description.values.empty() ? "" : description.values.front().value),
      columnSize(description.columnSize),
      decimalDigits(description.decimalDigits),
      owner_(owner) {}

DBParamDesc DBTableParameter::MakeParamDesc() const {
  DBParamDesc description{
      .sqlType = valueType, .name = name, .columnSize = columnSize, .decimalDigits = decimalDigits};
  if (!value.empty()) description.values.push_back({.value = value});
  return description;
}

ErrorCode DBTableParameter::WriteTagged(QMTLVFile& file) const {
  const std::string storedName = toStoredText(name), storedValue = toStoredValue(valueType, value);
  if (storedName.size() > kMostNameBytes || storedValue.size() > kMostValueBytes)
    return QMSetError(error::notSupported);
  StoredParameter stored{GetID(), valueType, uint16_t(storedValue.size()), columnSize, decimalDigits};
  std::ranges::copy(storedName, stored.name.begin());
  std::ranges::copy(storedValue, stored.value.begin());
  return stored.Transfer({file, RecordRun::Write});
}

ErrorCode DBTableParameter::ReadTagged(QMTLVFile& file) {
  StoredParameter stored;
  if (auto e = stored.Transfer({file, RecordRun::Read})) return e;
  SetID(stored.id);
  name = fromStoredText(withoutEnd({stored.name.data(), stored.name.size()}));
  valueType = stored.type;
  value = fromStoredValue(valueType, {stored.value.data(), stored.valueLength});
  columnSize = stored.columnSize;
  decimalDigits = stored.decimalDigits;
  return 0;
}

// Each value lies at a fixed offset of the row, a text with the room that it has there.
ErrorCode DBTableParameter::LoadFromDictionaryRow(std::string_view bytes) {
  CatalogRow row(bytes);
  SetID(row.Long(0));
  name = row.Text(4, 64);
  valueType = SQLDataType(row.Word(68));
  columnSize = row.Long(72);
  decimalDigits = row.Word(76);
  value = fromStoredValue(valueType, row.Bytes(78, row.Word(70)));
  return row.Result();
}

ErrorCode DBTableParameter::ImportFromObject(const DictHostObject& object) {
  HostProperties host(object);
  name = host.Text("name");
  valueType = SQLDataType(host.Word("valueType"));
  const uint16_t length = host.Word("length");
  columnSize = host.Number("columnSize");
  decimalDigits = host.Word("decimalDigits");
  value = host.Text("value");
  // The host's length counts characters. A shorter text is filled up with zeros.
  const int32_t spare = length - QMString::GetLength(value);
  value.resize(spare >= 0 ? value.size() + spare : cutText(value, length).size());
  return host.Result();
}

}  // namespace vr
