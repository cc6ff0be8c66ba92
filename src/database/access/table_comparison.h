// A stored table against what its driver says of it now, and how the report takes the new form over.
#pragma once
#include <map>

#include "database/access/connection_record.h"

namespace vr {

// The bits of DBTableDifference::mask. Programs get them too (CMDatabaseTable::CheckDifferences), so the
// numbers must stay.
namespace table_change {
inline constexpr uint32_t kName = 0x8;
inline constexpr uint32_t kIndexes = 0x10;
inline constexpr uint32_t kDictionaryFile = 0x40;
inline constexpr uint32_t kKind = 0x80;
inline constexpr uint32_t kSubType = 0x100;
inline constexpr uint32_t kConnectText = 0x200;
inline constexpr uint32_t kParameters = 0x400;
inline constexpr uint32_t kLocation = 0x800;
inline constexpr uint32_t kFieldCount = 0x10000;
inline constexpr uint32_t kFieldName = 0x40000;
inline constexpr uint32_t kFieldSecondName = 0x80000;
inline constexpr uint32_t kFieldType = 0x100000;
inline constexpr uint32_t kFieldLength = 0x200000;
// The type words are the driver's own. The length of keys stands in the place of a third.
inline constexpr uint32_t kFieldTypeWord1 = 0x400000;
inline constexpr uint32_t kFieldTypeWord2 = 0x800000;
inline constexpr uint32_t kFieldKeyLength = 0x1000000;
inline constexpr uint32_t kFieldTypeWord4 = 0x2000000;
}  // namespace table_change

struct DBTableDifference {
  uint32_t mask = 0;
  bool needsMapping = false;  // The change affects the report's fields or links.
  bool differs() const { return mask != 0; }
};
// Fields and indexes are compared only as far as the first change that needs mapping.
DBTableDifference DBCompareTableRecords(const DBTableRecord& stored, const DBTableRecord& current,
                                        std::string_view reportFolder);

// Where the stored fields that the report uses are in the current table, by their stored names. A field that
// is gone has kUnmappedField (tables/field_mapping.h). A field without an entry keeps its links if the
// current table has one of the same name.
using DBFieldMapping = std::map<std::string, uint16_t, std::less<>>;

// Whether DBReplaceTableRecord would remove none of the links.
bool DBKeepsLinks(const DBConnectionRecord&, const DBTableRecord& stored, DBTableRecord current,
                  const DBFieldMapping& = {});

// Makes `current` the contents of the report's table, which keeps its place and address. The links from and
// to it find their fields and indexes again by name. One that cannot is removed, and the user is told.
void DBReplaceTableRecord(DBConnectionRecord&, DBTableRecord& stored, DBTableRecord current,
                          const DBFieldMapping& = {});

}  // namespace vr
