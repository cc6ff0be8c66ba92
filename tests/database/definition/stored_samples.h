// Stored definitions as bytes: written and read, and made by hand.
#pragma once
#include <initializer_list>
#include <string>

#include "database/definition/stored.h"
#include "framework/files/memory_file.h"

namespace vr::sample {

// The stream file owns the memory file, and the plain pointer is kept to reach the bytes
// afterwards. They are copied before the stream file ends, and also when writing fails, so a
// caller has to look at the result first.
inline ErrorCode writeDefinition(const DBOpenedDatabase& database, std::string& bytes) {
  auto* memory = new QMMemFile;
  QMTLVDiskFile file{std::unique_ptr<QMFileBase>(memory)};
  const ErrorCode result = DBDefWriteStream(database, file);
  bytes = memory->GetBytes();
  return result;
}

// The bytes are taken by value and moved into the memory file, so a caller's string stays whole
// and can be read again.
inline ErrorCode readDefinition(std::string bytes, std::unique_ptr<DBOpenedDatabase>& database,
                                std::string_view reportPath = {}) {
  QMTLVDiskFile file(std::make_unique<QMMemFile>(std::move(bytes)));
  return DBDefReadStream(file, reportPath, database);
}

// Words are stored with the low byte first, so 0x2006 becomes the bytes 06 20.
inline std::string wordBytes(std::initializer_list<uint16_t> words) {
  std::string bytes;
  for (const uint16_t word : words) bytes += {char(word), char(word >> 8)};
  return bytes;
}

// A record is a tag word, a length word and then the data. The length counts the data alone and
// has 16 bits, so data may have at most 65535 bytes.
inline std::string tlvBytes(uint16_t tag, std::string_view data) {
  return wordBytes({tag, uint16_t(data.size())}) + std::string(data);
}
inline std::string tlvWords(uint16_t tag, std::initializer_list<uint16_t> words) {
  return tlvBytes(tag, wordBytes(words));
}
// The closing null byte is part of the data. An empty text therefore has length 1 and takes five
// bytes with its tag and length.
inline std::string tlvText(uint16_t tag, std::string text) {
  return tlvBytes(tag, text + '\0');
}
// The header's data has seven bytes: three words and the letter, which tells the reader how long
// the later records are and how to take them.
inline std::string tlvHeader(char letter, uint16_t binding = 0, uint16_t major = 1) {
  return tlvBytes(0x2000, wordBytes({binding, major, 0}) + letter);
}

// A database that has something for every record.
inline void fillWithEverything(DBOpenedDatabase& database) {
  using namespace std::string_literals;
  // The values differ from the defaults and from their neighbours where possible, so that one
  // which is lost or swapped shows up in a comparison. Some texts fit code page 1252 and some do
  // not, which brings both stored forms into play.
  DBTableRecord file;
  file.name = "Städte";
  file.driverName = "XQBGONE.DLL";
  file.SetFullPath("/данные/cities.dbf");
  file.physicalName = "CITIES";
  file.description = "都市";
  file.dictionaryFile = "/data/file.ddf";
  file.databaseFile = {"/data/all.mdb", "Cities"};
  file.connectText = "UID=ann";
  file.kind = TableKind::Flat;
  file.subType = 7;
  file.markedForRelocation = true;
  file.fields = {
      {.name = "Id",
       .type = FieldType::Int32s,
       .length = 4,
       .driverWord1 = 1,
       .driverWord2 = 2,
       .typeWord1 = 3,
       .typeWord2 = 4,
       .keyLength = 5,
       .typeWord4 = 6},
      {.name = "Größe",
       .length = 20,
       .description = "Μέγεθος",
       .secondName = "Μέγεθος",
       .leadingWords = {1, 2, 3, 4},
       .trailingWords = {5, 6, 7},
       .firstExtraText = "one",
       .secondExtraText = "two",
       .values = {{"a", "A"}, {"", "B"}, {"c", ""}},
       .subFields = {{"Year", "Jahr", FieldType::Number, 8, 1, 2, 3, "1+1", "x", true, false, true}}}};
  // The first index names its fields in another order than the table has them, the second has an
  // expression and no fields, and the third leaves all but its field at the defaults.
  file.indexes = {{.unique = true,
                   .keyFields = {1, 0},
                   .indexType = 9,
                   .defaultFile = false,
                   .defaultTag = false,
                   .fileName = "cities.mdx",
                   .tagName = "SIZE",
                   .ascending = false,
                   .caseSensitive = false},
                  {.expression = "UPPER(Größe)", .expressionLength = 20},
                  {.keyFields = {0}}};
  file.generatedIndexCount = 1;

  DBTableRecord server;
  server.name = "orders";
  server.location = "public.orders";
  server.driverName = "XQSGONE.DLL";
  server.isServerTable = true;
  server.logOn = {{.serverName = "Main", .database = "shop", .userId = "ann"}};
  // The s suffix keeps the null bytes inside the text. A plain literal would end at the first of
  // them.
  server.connectBuffer = std::make_shared<DBGlobalBuffer>(DBGlobalBuffer{2, "Server=żółw\0\0"s, true});
  server.privateData = {4, "\x01\0\xFF"s};
  server.fields = {{.name = "city", .type = FieldType::Int32s, .length = 4}};
  server.indexes = {{.keyFields = {0}}};

  // The copy shares the connect buffer of the server table by its pointer. A reader is expected to
  // restore that sharing and not just equal texts.
  DBTableRecord procedure = server;
  procedure.name = procedure.physicalName = "totals";
  procedure.kind = TableKind::StoredProcedure;
  // The three parameters differ in what they hold: a text whose column size of 70000 does not fit
  // 16 bits, a null date without values, and 16-bit numbers stored with the low byte first, one
  // single and one given by two texts.
  procedure.parameters = {{.sqlType = SQLDataType::VarChar,
                           .name = "town",
                           .columnSize = 70000,
                           .valueKind = FieldType::String,
                           .values = {{"Łódź\0"s}}},
                          {.sqlType = SQLDataType::Date,
                           .name = "since",
                           .valueKind = FieldType::Date,
                           .nullAllowed = true,
                           .isNull = true},
                          {.sqlType = SQLDataType::SmallInt,
                           .name = "sizes",
                           .valueKind = FieldType::Int16s,
                           .flags = {1, 1, 1, 0, 0, 1, 0, 0},
                           .values = {{"\1\0"s}, {"\3\0"s, "\5\0"s, true, 3}},
                           .extra = 1}};

  DBConnectionRecord& connection = database.Connection();
  // The links below must point to the records inside the connection and not to the local ones,
  // which end with this function. The references are used after a further Append, so they rely on
  // the records staying where they are.
  DBTableRecord &cities = connection.Append(file), &orders = connection.Append(server);
  connection.Append(procedure);
  // One link sets each of its members and the other leaves the join and lookup at their defaults
  // but has two fields and two indexes.
  connection.links = {
      {&orders, {0}, &cities, true, 2, {}, SQLJoinType::LeftOuter, DBLookupType::Series, true},
      {&cities, {1, 0}, &orders, false, 0, {0, 0}}};
  connection.verifyOnEveryPrint = true;
  database.storedSettings = {7, 8, 9};
  database.serverRequest.userParts = {
      .from = {true, "orders o", ""}, .where = {false, "(", ") OR €"}, .orderBy = {false, "", ", 2"}};
  database.options.selectDistinct = database.options.cartesianProduct = true;
  database.options.olapIndentOffset = -2;
  database.options.convertDateTimeType = vrConvertDateTimeToDate;
}

}  // namespace vr::sample
