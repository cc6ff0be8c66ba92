// The 26 tables that a dictionary consists of: what each row holds, and how the tables travel in one file.
//
// A row has one form in memory, in the files of the older record manager, and for the xBase library: the
// fields lie one after the other, little-endian.
//
//   kind     xBase                     in the row
//   word     N, 8 digits               2 bytes
//   number   N, 8 digits               4 bytes
//   text     C, `width` characters     width - 1 bytes with the ending zero; 256 for the width 254;
//                                      for the width 2 one character without a zero
//   memo     M, 10 digits              as many bytes as the longest memo, with the ending zero
//
// In a dictionary's file, the table with number n has its data under the tag 0x4000 + n, its index under
// 0x6000 + n and its memos under a tag of their own, each as a compressed file
// (framework/compressed_records.h). All data come first, then for each table its index and its memos, both in
// the order of the numbers.
#pragma once
#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

#include "database/dictionary/files/xbase_access_api.h"

namespace vr {

// The files of a dictionary, in the order of their numbers. Some numbers, such as 3 and 8, have no table.
enum class DictFile : uint8_t {
  Header,           // "vnt", one row
  Views,            // "vw"; the first row is the master view
  ViewTables,       // "vtb"
  ViewQueries,      // "vqr"
  ViewGraphics,     // "vgp"
  ViewLinks,        // "vlk"
  DictTables,       // "tbl"
  Queries,          // "qry"
  Graphics,         // "gph"
  Links,            // "lnk"
  DictTableFields,  // "tfd"
  LinkFields,       // "lfd"
  LinkIndexes,      // "ldx"
  DictFields,       // "fld"
  // The physical tables.
  Tables,           // "ptb"
  LogOns,           // "psv"
  TableFields,      // "ptf"
  TableIndexes,     // "ptx"
  Indexes,          // "pdx"
  IndexKeys,        // "pxf"
  Fields,           // "pfd"
  Formulas,         // "pfm"
  Parameters,       // "ppm"
  TableParameters,  // "ptp"
  // Only dictionaries of xBase tables have the following files.
  Security,      // "scr"
  BrowseValues,  // "dta"
};

struct DictFieldLayout {
  const char* name;
  char type;       // 'C', 'N' or 'M'
  uint16_t width;  // in the xBase table
  uint16_t size;   // in the row
  DictValueKind kind;
};

// An index of the table, called a tag.
struct DictTagLayout {
  static constexpr uint8_t kNone = 0xFF;
  const char* name;
  uint8_t first, second = kNone;  // The key's fields, by their position in the row.
  constexpr size_t keyFieldCount() const { return second == kNone ? 1 : 2; }
};

enum class DictFileSet : uint8_t { Alone, View, Physical };  // Tables of a set are opened together.

enum class DictPresence : uint8_t {
  Required,
  Optional,  // A dictionary's file must have it, but an unpacked table without its file reads as empty.
  Rebuilt,   // The same, but a dictionary's file may lack it too. An empty table is then made.
};

struct DictTableLayout {
  DictFile file;
  const char* code;
  uint8_t number;
  DictFileSet set;
  bool inFieldSet;  // The file is also open while fields, indexes and parameters are read.
  DictPresence presence;
  uint16_t memoTag;  // 0 for a table without memos.
  std::span<const DictFieldLayout> fields;
  std::span<const DictTagLayout> tags;

  constexpr uint16_t dataTag() const { return 0x4000 + number; }
  constexpr uint16_t indexTag() const { return 0x6000 + number; }
  constexpr bool hasMemo() const { return memoTag != 0; }
  constexpr bool onlyXbase() const { return file >= DictFile::Security; }

  constexpr uint16_t offsetOf(size_t field) const {
    uint16_t offset = 0;
    for (const DictFieldLayout& before : fields.first(field)) offset += before.size;
    return offset;
  }
  constexpr uint16_t rowSize() const { return offsetOf(fields.size()); }
  // The field's position; the number of fields when there is none of that name.
  constexpr size_t find(std::string_view name) const {
    return size_t(std::ranges::find(fields, name, [](auto& field) { return std::string_view(field.name); }) -
                  fields.begin());
  }
  constexpr uint16_t keyWidth(const DictTagLayout& tag) const {  // in the xBase index, where 100 is the limit
    const int second = tag.second == DictTagLayout::kNone ? 0 : fields[tag.second].width;
    return uint16_t(std::min(fields[tag.first].width + second, 100));
  }
  constexpr uint16_t keySize(const DictTagLayout& tag) const {  // of the key that a caller seeks
    const int second = tag.second == DictTagLayout::kNone ? 0 : fields[tag.second].size;
    return uint16_t(fields[tag.first].size + second);
  }
};

// The older record manager keeps a parameter's row without the end of its value.
inline constexpr uint16_t kShortParameterRow = 333;

namespace dict_layout {

constexpr DictFieldLayout word(const char* name) {
  return {name, 'N', 8, 2, DictValueKind::Word};
}
constexpr DictFieldLayout number(const char* name) {
  return {name, 'N', 8, 4, DictValueKind::Number};
}
constexpr DictFieldLayout text(const char* name, uint16_t width) {
  return {name, 'C', width, uint16_t(width == 254 ? 256 : width - 1), DictValueKind::Text};
}
constexpr DictFieldLayout memo(const char* name, uint16_t size) {
  return {name, 'M', 10, size, DictValueKind::Text};
}

// A table that lists the members of an owner: the owner's id, a member's id, and the member's place among
// them. The last three arguments of `members` are the names of its tags.
struct Members {
  DictFieldLayout fields[3];
  DictTagLayout tags[3];
};
constexpr Members members(const char* owner, const char* member, const char* place, const char* byPlace,
                          const char* byOwner, const char* byMember) {
  return {{number(owner), number(member), word(place)}, {{byPlace, 0, 2}, {byOwner, 0}, {byMember, 1}}};
}

inline constexpr DictFieldLayout kHeader[] = {text("DictName", 254), text("HelpText", 254), word("VerMajor"),
                                              word("VerMinor"),      text("VerLetter", 2),  number("DictID"),
                                              word("NViews")};
inline constexpr DictTagLayout kHeaderTags[] = {{"tagDctId", 5}};

inline constexpr DictFieldLayout kViews[] = {number("ViewID"),  text("ViewName", 254), text("HelpText", 254),
                                             word("NTables"),   word("NScreens"),      word("NQueries"),
                                             word("NGraphics"), word("NLinks")};
inline constexpr DictTagLayout kViewTags[] = {{"ViewId", 0}};

inline constexpr Members kViewTables = members("ViewID", "VTableID", "TableN", "ViewId", "VTblId", "VTblNum");
inline constexpr Members kViewQueries =
    members("ViewID", "VQueryID", "QueryN", "ViewId", "VQueryId", "VQueryNum");
inline constexpr Members kViewGraphics =
    members("ViewID", "VGraphID", "GraphicN", "ViewId", "VGraphicId", "VGraphNum");
inline constexpr Members kViewLinks = members("ViewID", "VLinkID", "LinkN", "ViewId", "VLinkId", "VLinkNum");

inline constexpr DictFieldLayout kDictTables[] = {
    number("DctTblID"), number("PTableID"), text("DctTblName", 254), text("HelpText", 254), word("nFields")};
inline constexpr DictTagLayout kDictTableTags[] = {{"VTableID", 0}};

inline constexpr DictFieldLayout kQueries[] = {number("DQueryID"),    text("QueryName", 65),
                                               text("HelpText", 254), text("LocName", 65),
                                               text("AbsLoc", 129),   text("RelLoc", 129)};
inline constexpr DictTagLayout kQueryTags[] = {{"DQueryId", 0}};
inline constexpr DictFieldLayout kGraphics[] = {number("DGraphicID"),  text("GraphName", 65),
                                                text("HelpText", 254), text("LocName", 65),
                                                text("AbsLoc", 129),   text("RelLoc", 129)};
inline constexpr DictTagLayout kGraphicTags[] = {{"DGraphicId", 0}};

inline constexpr DictFieldLayout kLinks[] = {
    number("DLinkID"),  text("LinkName", 254), text("HelpText", 254), number("FromPTblID"),
    number("ToPTblID"), word("LookupType"),    word("PartMatch"),     word("JoinType"),
    word("NFromFld"),   word("NIndexes")};
inline constexpr DictTagLayout kLinkTags[] = {{"DLinkId", 0}};

inline constexpr DictFieldLayout kDictTableFields[] = {number("DctTblID"), number("DictFldID"),
                                                       word("FieldN")};
inline constexpr DictTagLayout kDictTableFieldTags[] = {
    {"DTblId", 0, 2}, {"DTblFldId", 0}, {"DFldNum", 1, 2}};

// A field without an id is the formula of that name.
inline constexpr DictFieldLayout kLinkFields[] = {number("DTblLinkID"), number("PFieldID"),
                                                  text("FormName", 65), word("FieldN")};
inline constexpr DictTagLayout kLinkFieldTags[] = {
    {"DTblLkFNID", 0, 3}, {"DTblLinkID", 0}, {"DPhyFldID", 1}, {"DFormName", 2}};

inline constexpr Members kLinkIndexes =
    members("DTLnkIdxID", "PIndexID", "IndexN", "DLnkIdxNId", "DLnkIdxId", "DPhyIdxId");

inline constexpr DictFieldLayout kDictFields[] = {
    number("DictFldID"), text("FieldName", 254), text("HelpText", 254), number("FormatInfo"),
    word("UserType"),    number("PFieldID"),     text("FormName", 65)};
inline constexpr DictTagLayout kDictFieldTags[] = {{"PDctFldId", 0}};

inline constexpr DictFieldLayout kTables[] = {
    number("PTableID"),    text("AliasName", 65), text("HelpText", 254), text("SesUserId", 65),
    text("LocName", 65),   text("AbsLoc", 129),   text("RelLoc", 129),   number("ServerID"),
    text("DictLoc1", 129), text("DictLoc2", 129), text("DirLoc1", 129),  text("DirLoc2", 129),
    text("DbDllName", 65), word("FileType"),      word("LenInRec"),      word("nParams"),
    word("nFields"),       word("nIndexes")};
inline constexpr DictTagLayout kTableTags[] = {{"tagPTblId", 0}};

inline constexpr DictFieldLayout kLogOns[] = {number("PTableID"), text("ServrName", 129), text("DbName", 129),
                                              text("UserId", 129)};
inline constexpr DictTagLayout kLogOnTags[] = {{"PSrvrId", 0}};

inline constexpr Members kTableFields =
    members("PTableID", "PFieldID", "FieldN", "PTblFNId", "PhyFldId", "PhyFldNum");
inline constexpr Members kTableIndexes =
    members("PTableID", "PIdxFldID", "IndexN", "PTblFldNId", "PhyTblId", "PIdxFldNum");
inline constexpr Members kIndexKeys =
    members("PIndexID", "PFieldID", "FieldN", "PIdxFldNId", "PhyFldId", "PFldNum");
inline constexpr Members kTableParameters =
    members("PTableID", "PParamID", "ParamN", "PhyTblId", "PhyParamId", "ParamNum");

inline constexpr DictFieldLayout kIndexes[] = {
    number("PIndexID"),     text("IndexName", 254), text("Desc", 254),       word("IsValUniq"),
    text("IndexExpr", 254), word("NBytesExpr"),     word("NIndexes"),        word("IndexType"),
    word("HasDfFile"),      word("HasDfTag"),       text("DfFileName", 129), text("DfTagNam", 65),
    word("IsCaseSen"),      word("isAscnding")};
inline constexpr DictTagLayout kIndexTags[] = {{"PIndexId", 0}};

inline constexpr DictFieldLayout kFields[] = {
    number("PFieldID"), text("FieldName", 65), text("HelpText", 254), text("Prefix", 65), word("ValueType"),
    word("NByteFld"),   word("FileType"),      text("Picture", 65),   word("Alignment"),  word("Sortable"),
    word("NtFldType"),  word("NtFldOffs"),     word("NByteNtFld"),    word("NDecPlaces")};
inline constexpr DictTagLayout kFieldTags[] = {{"PFldTagId", 0}};

inline constexpr DictFieldLayout kFormulas[] = {text("FormName", 65), memo("FormText", 1536),
                                                text("FieldName", 65), text("HelpText", 254)};
inline constexpr DictTagLayout kFormulaTags[] = {{"PFormName", 0}};

inline constexpr DictFieldLayout kParameters[] = {
    number("PParamID"),  text("ParamName", 65), word("PValueType"),     word("NByteParam"),
    number("Precision"), word("Scale"),         memo("ParamValue", 327)};
inline constexpr DictTagLayout kParameterTags[] = {{"PParamId", 0}};

inline constexpr DictFieldLayout kSecurity[] = {number("SecurID"), word("SecurType"), number("GroupID"),
                                                text("FormName", 51), memo("FormText", 1024)};
inline constexpr DictTagLayout kSecurityTags[] = {{"SecurityId", 0}};

inline constexpr DictFieldLayout kBrowseValues[] = {number("BrowseId"), text("ValueStr", 254)};
inline constexpr DictTagLayout kBrowseValueTags[] = {{"BrowseId", 0}};

}  // namespace dict_layout

inline constexpr auto kDictTableLayouts = [] {
  using namespace dict_layout;
  using enum DictFileSet;
  using enum DictPresence;
  using F = DictFile;
  constexpr bool withFields = true;
  // clang-format off
  return std::to_array<DictTableLayout>({
      // file            code  number  set     in field set  presence  memos   row and keys
      {F::Header,          "vnt",  0, Alone,    false,      Required, 0,      kHeader, kHeaderTags},
      {F::Views,           "vw",   1, View,     false,      Required, 0,      kViews, kViewTags},
      {F::ViewTables,      "vtb",  2, View,     false,      Required, 0,      kViewTables.fields, kViewTables.tags},
      {F::ViewQueries,     "vqr",  4, View,     false,      Required, 0,      kViewQueries.fields, kViewQueries.tags},
      {F::ViewGraphics,    "vgp",  5, View,     false,      Required, 0,      kViewGraphics.fields, kViewGraphics.tags},
      {F::ViewLinks,       "vlk",  6, View,     false,      Required, 0,      kViewLinks.fields, kViewLinks.tags},
      {F::DictTables,      "tbl",  7, View,     false,      Required, 0,      kDictTables, kDictTableTags},
      {F::Queries,         "qry",  9, View,     false,      Optional, 0,      kQueries, kQueryTags},
      {F::Graphics,        "gph", 10, View,     false,      Required, 0,      kGraphics, kGraphicTags},
      {F::Links,           "lnk", 11, View,     false,      Required, 0,      kLinks, kLinkTags},
      {F::DictTableFields, "tfd", 12, View,     withFields, Required, 0,      kDictTableFields, kDictTableFieldTags},
      {F::LinkFields,      "lfd", 13, View,     withFields, Required, 0,      kLinkFields, kLinkFieldTags},
      {F::LinkIndexes,     "ldx", 14, View,     withFields, Required, 0,      kLinkIndexes.fields, kLinkIndexes.tags},
      {F::DictFields,      "fld", 15, View,     withFields, Required, 0,      kDictFields, kDictFieldTags},
      {F::Tables,          "ptb", 16, Physical, false,      Required, 0,      kTables, kTableTags},
      {F::LogOns,          "psv", 17, Physical, false,      Required, 0,      kLogOns, kLogOnTags},
      {F::TableFields,     "ptf", 18, Physical, withFields, Required, 0,      kTableFields.fields, kTableFields.tags},
      {F::TableIndexes,    "ptx", 19, Physical, withFields, Required, 0,      kTableIndexes.fields, kTableIndexes.tags},
      {F::Indexes,         "pdx", 20, Physical, withFields, Required, 0,      kIndexes, kIndexTags},
      {F::IndexKeys,       "pxf", 21, Physical, withFields, Required, 0,      kIndexKeys.fields, kIndexKeys.tags},
      {F::Fields,          "pfd", 22, Physical, withFields, Required, 0,      kFields, kFieldTags},
      {F::Formulas,        "pfm", 23, Physical, withFields, Required, 0x7001, kFormulas, kFormulaTags},
      {F::Parameters,      "ppm", 24, Physical, withFields, Rebuilt,  0x7000, kParameters, kParameterTags},
      {F::TableParameters, "ptp", 25, Physical, withFields, Rebuilt,  0,      kTableParameters.fields, kTableParameters.tags},
      {F::Security,        "scr", 28, View,     withFields, Rebuilt,  0x7002, kSecurity, kSecurityTags},
      {F::BrowseValues,    "dta", 29, View,     withFields, Optional, 0,      kBrowseValues, kBrowseValueTags},
  });
  // clang-format on
}();

constexpr const DictTableLayout& layoutOf(DictFile file) {
  return kDictTableLayouts[size_t(file)];
}
static_assert(std::ranges::all_of(kDictTableLayouts, [](const DictTableLayout& table) {
  return &table == &layoutOf(table.file);
}));
// Stored files have these sizes.
static_assert(layoutOf(DictFile::Header).rowSize() == 523 && layoutOf(DictFile::Links).rowSize() == 534 &&
              layoutOf(DictFile::DictFields).rowSize() == 590 &&
              layoutOf(DictFile::Tables).rowSize() == 1298 && layoutOf(DictFile::Indexes).rowSize() == 980 &&
              layoutOf(DictFile::Fields).rowSize() == 470 && layoutOf(DictFile::Formulas).rowSize() == 1920 &&
              layoutOf(DictFile::Parameters).rowSize() == 405);

}  // namespace vr
