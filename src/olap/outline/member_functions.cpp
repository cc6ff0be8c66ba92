/*
 * Answers questions about cube members through exported C functions. A question first finds the
 * database read that its key belongs to, then the member in that read's outline, and gives back
 * one number, flag or newly allocated text. Most go through askMember; GetUFLAncestor takes its
 * own path, because it needs a generation and treats an unknown member differently. Texts are made
 * by newExportedText and freed by DeleteUFLString.
 */
#include <algorithm>
#include <cstring>

#include "database/access/cube_reads.h"
#include "olap/outline/member_functions_api.h"
#include "olap/outline/olap_database.h"
#include "platform/base/stored_text.h"

namespace vr {
namespace {

constexpr std::string_view kBelowMember = " aggregate";

// The array comes from new[] and belongs to the caller, to match the delete[] in DeleteUFLString.
// The extra byte takes the closing zero that strcpy writes.
char* newExportedText(const std::string& text) {
  const std::string bytes = toStoredText(text);
  return std::strcpy(new char[bytes.size() + 1], bytes.c_str());
}

// The database that the key's job is about, or else one that this thread reads: for the key, or for anybody.
// `isReading` tells whether there is any, even for others.
DBOpenedDatabase* findCubeRead(const void* key, bool& isReading) {
  DBOpenedDatabase* const own = DBCubeJob::Find(key);
  // The job's own database counts only if it has an outline; otherwise the search goes on among
  // the reads of this thread.
  if ((isReading = own && OLAPDatabase::HasOutline(*own))) return own;
  std::vector<DBOpenedDatabase*> reads = DBCubeRead::OfThread();
  std::erase_if(reads, [](const DBOpenedDatabase* read) { return !OLAPDatabase::HasOutline(*read); });
  isReading = !reads.empty();
  // A read made for this very key wins over one with a null reader, which serves anybody. If
  // neither is found, null comes back with `isReading` still true when the thread has other reads,
  // and callers answer 1 for that.
  for (const void* reader : {key, static_cast<const void*>(nullptr)})
    if (const auto found = std::ranges::find(reads, reader, &DBOpenedDatabase::reader); found != reads.end())
      return *found;
  return nullptr;
}

OlapMemberRecord findMemberRecord(DBOpenedDatabase& database, const std::string& text) {
  DBOutline& outline = DBOutline::Of(database);
  // Names go before aliases, so a text that is one member's name and another's alias finds the
  // first member.
  const OlapMemberRecord found = outline.FindByName(database, text);
  return found ? found : outline.FindByAlias(database, text);
}
OlapMemberRecord findMemberByAlias(DBOpenedDatabase& database, const std::string& text) {
  return DBOutline::Of(database).FindByAlias(database, text);
}

template <class Result>
int32_t askMember(const void* key, const char* text, Result* result, Result initial, auto read,
                  OlapMemberRecord (*find)(DBOpenedDatabase&,
                                           const std::string&) = findMemberRecord) noexcept {
  try {
    bool isReading = false;
    DBOpenedDatabase* database = findCubeRead(key, isReading);
    // Up to here the result is untouched. Afterwards it holds the initial value until a member has
    // been read, so an unknown member or an exception leaves no half-made answer.
    if (!isReading || !result) return 0;
    *result = initial;
    if (!database) return 1;
    const OlapMemberRecord record = find(*database, fromStoredText(text ? text : ""));
    if (!record) return 0;
    *result = read(record);
    return 1;
  } catch (const std::exception&) {
    return 0;
  }
}

int32_t askNumber(const void* key, const char* member, int16_t* result, uint16_t MemberDescription::*part) {
  // The initial value is -1 because 0 is a real answer here, such as the level of a member without
  // children or the operator "+".
  return askMember<int16_t>(key, member, result, -1,
                            [&](const OlapMemberRecord& found) { return int16_t(found.member->*part); });
}
int32_t askFlag(const void* key, const char* member, int16_t* result, bool MemberDescription::*part) {
  return askMember<int16_t>(key, member, result, 0,
                            [&](const OlapMemberRecord& found) { return int16_t(found.member->*part); });
}
int32_t askText(const void* key, const char* member, char** result, std::string MemberDescription::*part) {
  return askMember<char*>(key, member, result, nullptr, [&](const OlapMemberRecord& found) {
    return newExportedText(found.member->*part);
  });
}

// Where the report shows aliases, the ancestor is told by its alias too.
std::optional<std::string> ancestorOf(DBOpenedDatabase& database, const std::string& text,
                                      int16_t generation) {
  const OlapMemberRecord found = findMemberRecord(database, text);
  if (!found) return {};
  // For a member of generation 3, asking for 3 gives the text as it came, asking for 4 adds the
  // suffix, and only a smaller number such as 2 goes on to climb the parents.
  if (found.member->generation == generation) return text;
  if (found.member->generation < generation) return text + std::string(kBelowMember);
  // The text is known to be a name or an alias by now, so if no name matches, it must be an alias.
  // AncestorOf then looks it up as one.
  const bool isAlias = !DBOutline::Of(database).FindByName(database, text);
  return OLAPDatabase::AncestorOf(database, *found.column.dimension, text, uint16_t(generation), isAlias);
}

}  // namespace
}  // namespace vr

using vr::MemberDescription;

int32_t GetUFLConsolidationType(const void* key, const char* member, int16_t* operation) {
  return vr::askNumber(key, member, operation, &MemberDescription::consolidation);
}
int32_t GetUFLGeneration(const void* key, const char* member, int16_t* generation) {
  return vr::askNumber(key, member, generation, &MemberDescription::generation);
}
int32_t GetUFLLevel(const void* key, const char* member, int16_t* level) {
  return vr::askNumber(key, member, level, &MemberDescription::level);
}
int32_t GetUFLExpenseReporting(const void* key, const char* member, int16_t* flag) {
  return vr::askFlag(key, member, flag, &MemberDescription::expenseReporting);
}
int32_t GetUFLSharedMember(const void* key, const char* member, int16_t* flag) {
  return vr::askFlag(key, member, flag, &MemberDescription::shared);
}

int32_t GetUFLAncestor(const void* key, const char* member, int16_t generation, char** ancestor) {
  try {
    bool isReading = false;
    vr::DBOpenedDatabase* database = vr::findCubeRead(key, isReading);
    if (!isReading || !ancestor) return 0;
    // This return comes before the result is written, unlike in askMember. A caller that frees the
    // result whatever the answer is must set it to null beforehand.
    if (!database) return 1;
    *ancestor = nullptr;
    if (const auto found = vr::ancestorOf(*database, vr::fromStoredText(member ? member : ""), generation))
      *ancestor = vr::newExportedText(*found);
    return 1;
  } catch (const std::exception&) {
    return 0;
  }
}

int32_t GetUFLEssbaseAlias(const void* key, const char* member, const char*, char** alias) {
  return vr::askText(key, member, alias, &MemberDescription::alias);
}
int32_t GetUFLNativeName(const void* key, const char* alias, char** name) {
  const auto nameOf = [](const vr::OlapMemberRecord& found) {
    return vr::newExportedText(found.member->name);
  };
  // Only aliases are searched, so a text that is a member's name but nobody's alias answers 0.
  return vr::askMember<char*>(key, alias, name, nullptr, nameOf, vr::findMemberByAlias);
}
int32_t GetUFLTag(const void* key, const char* member, char** tag) {
  // The member serves only to find its dimension, so members of one dimension share the same tag.
  return vr::askMember<char*>(key, member, tag, nullptr, [](const vr::OlapMemberRecord& found) {
    return vr::newExportedText(found.column.dimension->secondExtraText);  // where the driver puts the tag
  });
}
int32_t GetUFLFormula(const void* key, const char* member, char** formula) {
  return vr::askText(key, member, formula, &MemberDescription::formula);
}
int32_t GetUFLUDA(const void* key, const char* member, char** attributes) {
  return vr::askText(key, member, attributes, &MemberDescription::attributes);
}

int32_t DeleteUFLString(char** text) {
  // The caller's pointer is nulled as the array is freed, so a second call deletes null, which
  // does nothing.
  if (text) delete[] std::exchange(*text, nullptr);
  return 1;
}
