// The connection facts of an explorer node: pairs of a key and a text.
//
// As a text, in files and in the dialog "Properties", they are entries "key=value" with ";" between them. A
// value that holds ";", "=" or a double quote stands between double quotes. It ends at the first quote before
// a ";", or with the text.
#pragma once
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "text_ids.h"

namespace vr {

// Each number is the id of the text that names the key.
enum class ExplorerProperty : uint32_t {
  DriverName = textId::databaseDllKey,
  Directory = textId::directoryKey,    // the full path of a file
  SourceType = textId::sourceTypeKey,  // see ExplorerNode::GetSourceType
  TableType = textId::tableTypeKey,
  Server = textId::serverKey,
  Database = textId::databaseKey,
  UserName = textId::userNameKey,
  ServerType = textId::serverTypeKey,  // as its driver calls it: "ODBC - Shop"
  TableName = textId::tableNameKey,
  AliasName = textId::aliasKey,  // what the report calls a table that was added
};

class ExplorerProperties {
 public:
  using Entry = std::pair<ExplorerProperty, std::string>;
  ExplorerProperties() = default;
  ExplorerProperties(std::initializer_list<Entry> entries) : entries_(entries) {}

  // The value; null when there is none.
  const std::string* Find(ExplorerProperty) const;
  void Set(ExplorerProperty, std::string value);
  void Remove(ExplorerProperty);
  bool IsEmpty() const { return entries_.empty(); }
  const std::vector<Entry>& GetEntries() const { return entries_; }
  // Appends the entries whose keys are not there yet.
  void Inherit(const ExplorerProperties&);

  std::string GetText() const;
  // Reads entry by entry. Of two with one key the first counts, and those with unknown keys are left out.
  static ExplorerProperties FromText(std::string_view);

  bool operator==(const ExplorerProperties&) const = default;

 private:
  std::vector<Entry> entries_;
};

}  // namespace vr
