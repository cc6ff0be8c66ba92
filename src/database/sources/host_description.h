// What a host's description of a dictionary holds. A number may come as a decimal text.
//
//   the dictionary   items: drivers, tables, formulas
//   a driver         key, name (the library's), server, database, user
//   a table          location ("PC_DB://..."), name, description, fileName, folder, relativeFolder,
//                    driverKey, subType, fieldCount, indexCount, parameterCount;
//                    items: fields, indexes, parameters
//     in a dictionary file also internalAlias, dictLocation, dictRelLocation
//     in a directory also userId, dirConnectInfo, dirLocation, dirRelLocation
//   a field          name, description, table, valueType, length, driverWord2, typeWord1, typeWord2,
//                    keyLength, typeWord4
//   an index         table, unique, expression, expressionLength, keyCount, indexType, defaultFile,
//                    defaultTag, fileName, tagName, caseSensitive, ascending,
//                    field (the names of its key fields)
//   a parameter      table, name, valueType, length, columnSize, decimalDigits, value
#pragma once
#include "database/dictionary/document.h"

namespace vr {

// Reads the properties of one object. After a failure of the host, or a value of another kind, all that
// follow are empty: a reader checks once, at its end.
class HostProperties {
 public:
  explicit HostProperties(const DictHostObject& object) : object_(object) {}

  // An empty value reads as an empty text, or as 0.
  std::string Text(std::string_view name);
  uint32_t Number(std::string_view name);
  uint16_t Word(std::string_view name) { return uint16_t(Number(name)); }
  // Texts that must be there: an empty value is a failure.
  std::string RequiredText(std::string_view name);
  std::vector<std::string> RequiredTexts(std::string_view name);
  DictHostObject::Items Items(std::string_view collection);

  ErrorCode Result() const;  // A failure is error::dictionaryIntegrityError.

 private:
  DictHostObject::Value fetch(std::string_view name);
  template <class T>
  T take(DictHostObject::Value);

  const DictHostObject& object_;
  bool failed_ = false;
};

}  // namespace vr
