// How a catalog lies in records, as query files and reports keep it (framework/files/tlv_file.h).
//
//   0x5042   the mark of a query (16 bits), if it has one. Such a catalog is for another program: loading it
//            fails
//   0x5000   version: major, minor (16 bits each), letter; last id (32 bits); number of views (16 bits)
//   0x5001   name                    0x5002   help text
//   formulas and physical tables (documents/field_manager_records.cpp)
//   the master view, then the other views and queries:
//     0x5020   id (32 bits); numbers of tables, screens, queries, graphics and links (16 bits each)
//     0x5021   name                  0x5022   help text
//     tables:  0x5023   id, physical table's id or 0 (32 bits each), number of fields (16 bits)
//              0x5024   name         0x5025   help text         then its fields (dictionary/field.h)
//     links:   0x502B   dictionary/link.h                       0x502C   help text
//   what a query adds (dictionary/query/)
//
// Newer programs write further records behind an object, its extensions, which this one passes over. One
// record announces them; its first 16 bits are their number, or half of it.
#pragma once
#include "database/dictionary/document.h"
#include "database/sources/record_run.h"
#include "framework/files/tlv_file.h"

namespace vr {

namespace dict_record {
inline constexpr uint16_t FormulaName = 0x501E, ViewName = 0x5021, ViewHelp = 0x5022, FieldName = 0x5029,
                          FieldHelp = 0x502A;
}

// The record with which an object begins: its id, then these values.
template <class... Values>
void transferWithId(RecordRun& run, QMObjectWithID& object, uint16_t tag, Values&... values) {
  uint32_t id = object.GetID();
  run.Numbers(tag, id, values...);
  object.SetID(id);
}

// The next record's tag, and 0 at the end of the stream.
ErrorCode peekTag(QMTLVFile&, uint16_t& tag);

struct ExtensionRecords {
  uint16_t tag;
  uint16_t each = 1;  // So many records follow for each that is counted.
};
inline constexpr ExtensionRecords kTableExtensions{0x4026}, kFieldExtensions{0x4028},
    kViewExtensions{0x4021, 2};

// Passes over these if they are next. `count` gets the announced number. Also: SkipExtensionRecords.
ErrorCode skipExtensions(QMTLVFile&, const ExtensionRecords&, uint16_t* count = nullptr);
// The same for a part of a catalog. Only versions from 1.1 on have them.
ErrorCode skipExtensions(QMTLVFile&, const ExtensionRecords&, const DictVersion&);

}  // namespace vr
