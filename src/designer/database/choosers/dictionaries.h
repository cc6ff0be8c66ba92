// Choosing a dictionary, one of its views, and a report. All answer error::userCancelled when the user
// chooses nothing.
#pragma once
#include <memory>
#include <string>

#include "framework/base/error.h"

namespace vr {

class CWnd;
class DictStoredCatalog;
class DictView;

// "File Open".
ErrorCode ChooseDictionaryToOpen(CWnd* parent, std::string& path);
// "Choose New Location", for the dictionary that had this path. Without one, it begins where reports lie.
ErrorCode ChooseDictionaryNewLocation(CWnd* parent, std::string& path);

struct DictionaryChoice {
  // Before the path of a dictionary that a component describes stand its connect text and a line feed.
  std::string path;
  std::shared_ptr<DictStoredCatalog> catalog;
  DictView* view = nullptr;  // of the catalog
};
enum class DictionaryAsking { IfNeeded, Always };

// Opens the dictionary at the path. Where there is none, and with Always, it opens the one that the user
// chooses; if that fails, the answer is error::databaseFileNotFound.
ErrorCode OpenOrChooseDictionary(CWnd* parent, DictionaryChoice&, DictionaryAsking);

// The same, and then one of its views: the only one, that of a query file, or the one that the user chooses.
// An open catalog is first given another file, which the user chooses; if that cannot be read, the answer is
// error::databaseFileError, and the catalog has what it had. Only tests call it.
ErrorCode ChooseDictionaryView(CWnd* parent, DictionaryChoice&, DictionaryAsking);

// A report, or one that the dictionary at the path lists. Without such a dictionary the user chooses either,
// and a dictionary becomes the path. One that does not open answers error::databaseFileNotFound.
// Only tests call it.
ErrorCode ChooseReportFile(CWnd* parent, std::string& dictionary, std::string& report);

}  // namespace vr
