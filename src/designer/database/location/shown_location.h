// Where a table lies, as one text that people read and type: "/data/people.dbf", "orders!/data/shop.mdb".
#pragma once
#include <string>

namespace vr {

struct DBTableRecord;

// Marks before the file in which a table lies, and before the dictionary that describes it.
inline constexpr char kBeforeDatabaseFile = '!', kBeforeDictionary = '$';

std::string ShownLocation(const DBTableRecord&);
// Whether the text has a dictionary.
bool ShowsDictionary(const DBTableRecord&);

}  // namespace vr
