// The records of the stream "Database (TLV)". They are those of framework/files/tlv_file.h, without nesting
// and without an end. Numbers are little-endian, and a flag is a 16-bit word. A text has the form of
// access/stored_text.h and a terminator. [ ] may be missing, { } repeats.
//
//   stream      settings header (tables | dictionary) {private data} [order by] {connect buffer}
//               {description}
//   tables      user's SQL, table count {table}, link count {link}, options
//   dictionary  reference [open text] count {field reference} {embedded query} user's SQL, options,
//               [info view] {database user password}
//   table       driver location file alias words [flag] [dictionary] [server database user password]
//               [database file, name in it] connect text [physical name]
//               count {field, the last first} count {parameter} count {index} count {generated index}
//   field       name words [two extra texts] member words {member} {first values} {second values}
//               [description]
//   parameter   name words value [count {range word, bounds, length value [length end]}]
//   index       words (keys | expression length) [file] [tag]
//   link        from-alias count {from-field} to-alias words
//
// The header's letter tells the version. Later letters have added records, and values at the end of records.
// A reader passes over records that it does not seek; one that may be missing counts only where it comes
// next.
#pragma once
#include <array>
#include <cstdint>

namespace vr::stored {

inline constexpr char kOldestLetter = 'A', kNewestLetter = 'T';
inline constexpr char kLinksSince = 'B', kTableKindSince = 'C', kLinksByAliasSince = 'F',
                      kIndexTypeSince = 'G', kIndexListSince = 'N';

// From its letter on a record has this length. Where one letter has several, any of them may be met.
struct Form {
  char letter = 0;
  uint16_t length = 0;
};

struct Record {
  uint16_t tag;
  // The forms stand in the order of their letters. A text, or bytes of any number, have the length 0.
  std::array<Form, 7> forms = {{{kOldestLetter, 0}}};
};

constexpr Record fixed(uint16_t tag, uint16_t length) {
  return {tag, {{{kOldestLetter, length}}}};
}
constexpr Record textSince(uint16_t tag, char letter) {
  return {tag, {{{letter, 0}}}};
}

// ---- The database as a whole

inline constexpr Record kSettings = fixed(0x2044, 5);
inline constexpr Record kHeader = fixed(0x2000, 7);
inline constexpr Record kUserSqlWords = {0x2023, {{{'S', 12}}}};
inline constexpr Record kUserSqlText = {0x2024};
inline constexpr Record kTableCount = {0x2003, {{{'A', 2}, {'D', 4}}}};
inline constexpr Record kLinkCount = fixed(0x200D, 2);
inline constexpr Record kOptions = {0x2036};  // The record has 112 bytes; a reader takes what there is.

// ---- Tables

inline constexpr Record kDriverName = {0x2006};
inline constexpr Record kLocation = {0x2004};
inline constexpr Record kFileName = {0x2005};
inline constexpr Record kAlias = {0x2011};
inline constexpr Record kTableWords = {0x2012,
                                       {{{'A', 2}, {'C', 4}, {'H', 6}, {'K', 8}, {'L', 10}, {'M', 12}}}};
inline constexpr Record kTableFlag = {0x2039, {{{'P', 2}}}};
inline constexpr Record kDictionaryFile = {0x2018};
inline constexpr Record kServerName = {0x2019};
inline constexpr Record kDatabaseName = {0x201A};
inline constexpr Record kUserName = {0x201B};
inline constexpr Record kPassword = {0x201C};
inline constexpr Record kDatabaseFile = {0x201F};
inline constexpr Record kNameInDatabaseFile = {0x2020};
inline constexpr Record kConnectText = textSince(0x2021, 'M');  // Before, it came only with a database file.
inline constexpr Record kPhysicalName = {0x2022};
inline constexpr Record kTableDescription = textSince(0x2052, 'T');  // An older stream may have it too.

// ---- Fields

inline constexpr Record kFieldCount = fixed(0x2007, 2);
inline constexpr Record kFieldName = {0x2008};
inline constexpr Record kFieldWords = fixed(0x2009, 18);
inline constexpr Record kFirstExtraText = {0x203A};
inline constexpr Record kSecondExtraText = {0x203B};
inline constexpr Record kMemberHeader = fixed(0x203C, 18);
inline constexpr Record kMemberName = {0x203D};
inline constexpr Record kMemberAlias = {0x203E};
inline constexpr Record kMemberFormula = {0x203F};
inline constexpr Record kMemberAttributes = {0x2040};
inline constexpr Record kMemberWords = fixed(0x2041, 16);
inline constexpr Record kFirstValue = {0x2042};
inline constexpr Record kSecondValue = {0x2043};
inline constexpr Record kFieldDescription = {0x2029};

// ---- Parameters of stored procedures

inline constexpr uint16_t kOldestParameterWords = 10, kParameterWordsWithKind = 16;

inline constexpr Record kParameterCount = fixed(0x202A, 2);
inline constexpr Record kParameterName = {0x202B};
inline constexpr Record kParameterWords = {
    0x202C, {{{'A', kOldestParameterWords}, {'A', kParameterWordsWithKind}, {'A', 20}, {'A', 38}}}};
inline constexpr Record kFirstParameterValue = {0x202D};
inline constexpr Record kValueCount = fixed(0x2049, 2);
inline constexpr Record kValueIsRange = fixed(0x204C, 2);
inline constexpr Record kValueBounds = fixed(0x204D, 1);
inline constexpr Record kValueLength = fixed(0x204A, 2);
inline constexpr Record kValueBytes = {0x204B};

// ---- Indexes. The first list has them all, the second has the generated ones again.

struct IndexRecords {
  Record count, words, keys, expression, expressionLength, fileName, tagName;
};
inline constexpr std::array<Form, 7> kIndexForms = {{{'A', 4}, {'E', 8}, {kIndexTypeSince, 10}, {'I', 14}}};
inline constexpr IndexRecords kIndexes = {
    fixed(0x200A, 2), {0x200B, kIndexForms}, {0x200C}, {0x2014}, fixed(0x2015, 2), {0x2016}, {0x2017}};
inline constexpr IndexRecords kGeneratedIndexes = {
    fixed(0x202F, 2), {0x2030, kIndexForms}, {0x2031}, {0x2032}, fixed(0x2033, 2), {0x2034}, {0x2035}};

// ---- Links

inline constexpr uint16_t kLinkWordsWithLookup = 6, kLinkWordsWithIndexes = 28, kLinkWordsWithJoin = 30;

inline constexpr Record kLinkedTable = {0x200E};
inline constexpr Record kLinkFieldCount = fixed(0x2013, 2);
inline constexpr Record kLinkField = {0x200F};
inline constexpr Record kLinkWords = {0x2010,
                                      {{{kLinksSince, 4},
                                        {'J', kLinkWordsWithLookup},
                                        {kIndexListSince, 4},
                                        {kIndexListSince, kLinkWordsWithLookup},
                                        {kIndexListSince, kLinkWordsWithIndexes},
                                        {'O', kLinkWordsWithJoin},
                                        {'Q', 32}}}};

// ---- What drivers keep with a table

inline constexpr Record kBlockTable = {0x2045};
inline constexpr Record kPrivateKind = fixed(0x2046, 4);
inline constexpr Record kPrivateBytes = {0x2047};
inline constexpr Record kBufferId = fixed(0x204E, 4);  // Only the first table with an id has the next three.
inline constexpr Record kBufferKind = fixed(0x204F, 4);
inline constexpr Record kBufferBytes = {0x2050};
inline constexpr Record kBufferIsCompared = fixed(0x2051, 4);

// ---- A database that is read through a dictionary or a query

// Two paths in 80 bytes each, the document's 32-bit id, and both paths again in 260 bytes each. Older streams
// end behind the id.
inline constexpr Record kDictionaryReference = {0x201D};
inline constexpr Record kDictionaryOpenText = {0x2053};
inline constexpr Record kReferenceCount = {0x2028, {{{'A', 0}, {'A', 2}}}};  // Fewer may follow.
inline constexpr Record kReferenceName = {0x2025};
inline constexpr Record kReferenceWords = fixed(0x2026, 16);
inline constexpr Record kReferenceDescription = {0x2027};
inline constexpr Record kEmbeddedQuery = {0x2038};  // Up to 32,760 bytes of the file, imploded.
inline constexpr Record kInfoViewWord = {0x503B};

}  // namespace vr::stored
