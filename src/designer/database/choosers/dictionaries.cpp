/*
 * Lets the user pick a dictionary, a view in it or a report that it lists, and opens the
 * dictionary on the way. Files are chosen through chooseFile and rows through chooseRow, and both
 * turn a dismissed dialog into userCancelled. A DictionaryChoice carries the path, the open
 * catalog and the view from one step to the next: OpenOrChooseDictionary fills in the first two,
 * and ChooseDictionaryView calls it when there is no catalog yet. The view belongs to the catalog,
 * so it is cleared before that is opened anew.
 */
#include "designer/database/choosers/dictionaries.h"

#include <algorithm>

#include "database/access/database_dialogs.h"
#include "database/dictionary/catalog.h"
#include "designer/common/list_choice.h"
#include "designer/database/file_chooser.h"
#include "framework/app/message.h"
#include "framework/base/path.h"
#include "framework/controls/main_window.h"
#include "framework/files/file.h"
#include "framework/options/options_store.h"
#include "platform/window/wait_cursor.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr char kDictionaryPatterns[] = "*.dc5;*.dct", kDictionaryExtension[] = "dc5";

// After a cancellation the path is unchanged.
ErrorCode chooseFile(const FileChoice& choice, std::string& path) {
  const std::optional<std::string> chosen = ChooseFileToOpen(choice);
  if (!chosen) return QMSetError(error::userCancelled);
  path = *chosen;
  return 0;
}

ErrorCode chooseAnyDictionary(CWnd* parent, uint32_t title, std::string& path) {
  return chooseFile({.owner = parent,
                     .title = resourceText(title),
                     .folder = GetReportDirectory(),
                     .fileName = kDictionaryPatterns,
                     .defaultExtension = kDictionaryExtension,
                     .filters = {{resourceText(textId::dictionaryFiles), kDictionaryPatterns},
                                 {resourceText(textId::currentFile), "*.dc5"}}},
                    path);
}

// A dictionary's place is its path. A connect text may stand before it, on a line of its own.
struct DictionaryPlace {
  std::string connectText, file;
};
// Only the first line break counts: "abc\nC:\d\a.dc5" gives the connect text "abc" and the file
// "C:\d\a.dc5". Without a break, all of it is the file.
DictionaryPlace splitPlace(const std::string& place) {
  const size_t end = place.find('\n');
  if (end == place.npos) return {"", place};
  return {place.substr(0, end), place.substr(end + 1)};
}

ErrorCode openDictionary(const std::string& path, std::shared_ptr<DictStoredCatalog>& catalog) {
  const CWaitCursor waiting;
  const DictionaryPlace place = splitPlace(path);
  std::shared_ptr<DictCatalog> opened;
  if (auto e = DictCatalog::OpenFile(place.file, place.connectText, opened)) return e;
  // A catalog of another kind turns into null here, and is answered as not supported. When the
  // file does not open at all, the caller's catalog is not touched.
  catalog = std::dynamic_pointer_cast<DictStoredCatalog>(opened);
  return catalog ? ErrorCode{} : QMSetError(error::notSupported);
}

ErrorCode chooseOtherDictionary(CWnd* parent, std::string& path) {
  // With a path, the dialog starts from the file it names. Without one, it starts in the report
  // directory.
  return path.empty() ? ChooseDictionaryToOpen(parent, path) : ChooseDictionaryNewLocation(parent, path);
}

// The position of the chosen row.
ErrorCode chooseRow(CWnd* parent, uint32_t caption, uint32_t prompt, const std::vector<ListChoiceRow>& rows,
                    int& row) {
  // A confirmed dialog without a selected row counts as cancelled.
  const bool isChosen = RunListChoiceDialog(parent, caption, prompt, rows, row) && row >= 0;
  return isChosen ? ErrorCode{} : QMSetError(error::userCancelled);
}

ErrorCode chooseView(CWnd* parent, const std::string& preferred, const DictStoredCatalog& catalog,
                     DictView*& chosen) {
  // The user is asked only when there is a choice to make: a single view is taken at once, and so
  // is what FindQuery finds.
  chosen = catalog.GetViewCount() == 1 ? &catalog.GetView(0) : catalog.FindQuery();
  if (chosen) return 0;
  std::vector<ListChoiceRow> rows;
  int row = 0;
  for (size_t view = 0; view < catalog.GetViewCount(); ++view) {
    rows.push_back({catalog.GetView(view).GetName()});
    // The list starts at the view with the preferred name, or at the first one when there is none.
    // Of several equal names the last one wins.
    if (rows.back().text == preferred) row = int(view);
  }
  if (auto e = chooseRow(parent, textId::chooseView, textId::viewsPrompt, rows, row)) return e;
  chosen = &catalog.GetView(size_t(row));
  return 0;
}

}  // namespace

// ---- Dictionaries

ErrorCode ChooseDictionaryToOpen(CWnd* parent, std::string& path) {
  return chooseAnyDictionary(parent, textId::fileOpen, path);
}

ErrorCode ChooseDictionaryNewLocation(CWnd* parent, std::string& path) {
  // The dialog gets the file without its connect text. The path that is chosen then replaces the
  // whole place, connect text included.
  const std::string file = splitPlace(path).file, name = fileNameOf(file);
  if (name.empty()) return chooseAnyDictionary(parent, textId::chooseNewLocation, path);
  // The first filter is the file's own name, so the list shows just the files that are called the
  // same.
  return chooseFile({.owner = parent,
                     .title = resourceText(textId::chooseNewLocation),
                     .fileName = file,
                     .filters = {{resourceText(textId::currentFile), name},
                                 {resourceText(textId::dictionaryFiles), kDictionaryPatterns}}},
                    path);
}

ErrorCode OpenOrChooseDictionary(CWnd* parent, DictionaryChoice& choice, DictionaryAsking asking) {
  choice.catalog.reset();
  choice.view = nullptr;
  const bool isTried = asking == DictionaryAsking::IfNeeded && !choice.path.empty();
  // An ErrorCode of 0 is success, so this returns when the known path opens. A failure is not
  // reported, but leads to the question below.
  if (isTried && !openDictionary(choice.path, choice.catalog)) return 0;
  if (auto e = chooseOtherDictionary(parent, choice.path)) return e;
  const ErrorCode result = openDictionary(choice.path, choice.catalog);
  // Here the user has chosen the file, so a failure is answered, with its cause and the path.
  return result ? QMSetError(error::databaseFileNotFound, result, choice.path) : result;
}

ErrorCode ChooseDictionaryView(CWnd* parent, DictionaryChoice& choice, DictionaryAsking asking) {
  // The name is copied before the pointer is cleared, and lets chooseView find the same view in
  // the catalog opened next.
  const std::string preferred = choice.view ? choice.view->GetName() : "";
  choice.view = nullptr;
  if (!choice.catalog) {
    if (auto e = OpenOrChooseDictionary(parent, choice, asking)) return e;
  } else {
    // With an open catalog the user is asked for a place whatever `asking` says. The work is done
    // on a copy, so after a cancellation or an error choice.path still names the former
    // dictionary.
    std::string path = choice.path;
    if (auto e = chooseOtherDictionary(parent, path)) return e;
    const CWaitCursor waiting;
    // The same catalog object is opened again, so whoever shares it goes on with the new
    // dictionary.
    if (auto e = choice.catalog->Reopen(path)) return QMSetError(error::databaseFileError, e, path);
    choice.path = path;
  }
  return chooseView(parent, preferred, *choice.catalog, choice.view);
}

// ---- Reports

namespace {

// A dictionary's report lies beside it, or else where the dictionary says.
std::string placeOfReport(const DictStoredFile& report, const std::string& dictionary) {
  const std::optional<std::string> beside = report.location.GetPathFromBase(folderOf(dictionary));
  // Only the place beside the dictionary is checked for the file. The full path is answered even
  // if nothing is there.
  return beside && QMFileExists(*beside) ? *beside : report.location.GetFullPath();
}

// Dictionaries list their reports as stored queries.
ErrorCode chooseListedReport(CWnd* parent, const DictStoredCatalog& catalog, const std::string& dictionary,
                             std::string& path) {
  // Both lists grow together, so the chosen row is also the position of its report. A report
  // "Monthly" in the view "Orders" is shown as "Orders.Monthly".
  std::vector<ListChoiceRow> rows;
  std::vector<const DictStoredFile*> reports;
  for (size_t view = 0; view < catalog.GetViewCount(); ++view)
    for (const DictStoredFile& report : catalog.GetView(view).GetFiles(DictView::Query)) {
      rows.push_back({catalog.GetView(view).GetName() + "." + report.name});
      reports.push_back(&report);
    }
  int row = 0;
  if (auto e = chooseRow(parent, textId::chooseReport, textId::reportsPrompt, rows, row)) return e;
  path = placeOfReport(*reports[size_t(row)], dictionary);
  return 0;
}

}  // namespace

ErrorCode ChooseReportFile(CWnd* parent, std::string& dictionary, std::string& report) {
  report.clear();
  std::shared_ptr<DictStoredCatalog> catalog;
  // A dictionary that is given and opens is used without a question. Otherwise the file dialog
  // accepts a dictionary or a report.
  if (dictionary.empty() || openDictionary(dictionary, catalog)) {
    std::string path;
    if (auto e = chooseFile({.owner = parent,
                             .title = resourceText(textId::fileOpen),
                             .folder = GetReportDirectory(),
                             .fileName = "*.dc5;*.dct;*.rpt",
                             .defaultExtension = kDictionaryExtension,
                             .filters = {{resourceText(textId::dictionaryFiles), "*.dc5"},
                                         {resourceText(textId::dictionaryFiles), "*.dct"},
                                         {resourceText(textId::reportFiles), "*.rpt"}}},
                            path))
      return e;
    // A report file is the answer itself. The dictionary is left as it was, and no list is shown.
    if (hasFileExtension(path, "rpt")) {
      report = path;
      return 0;
    }
    // The caller gets the new dictionary's path even when opening it fails or no report is chosen.
    dictionary = path;
    if (auto e = openDictionary(path, catalog)) return QMSetError(error::databaseFileNotFound, e, path);
  }
  return chooseListedReport(parent, *catalog, dictionary, report);
}

ErrorCode DatabaseDialogs::ChooseView(CWnd* owner, DictCatalog& catalog, DictDocument*& document) {
  // A null document, or one that is not a view, gives null here, and then no name is preferred.
  const auto* present = dynamic_cast<const DictView*>(document);
  const std::string preferred = present ? present->GetName() : "";
  DictView* view = nullptr;
  // The catalog has to be a DictStoredCatalog, since a cast of a reference throws std::bad_cast
  // for any other kind.
  if (auto e = chooseView(owner ? owner : GetMainWindow(), preferred,
                          dynamic_cast<const DictStoredCatalog&>(catalog), view))
    return e;
  document = &view->AsDocument();
  return 0;
}

// "File Open", for what a report is to read through. It may also be a query.
ErrorCode DatabaseDialogs::ChooseDictionary(CWnd* owner, std::string& path) {
  // A path that ends with its folder gets the patterns as its name: "C:\data\" becomes
  // "C:\data\*.dc5;*.dct". An empty path gives the patterns alone.
  return chooseFile({.owner = owner ? owner : GetMainWindow(),
                     .title = resourceText(textId::fileOpen),
                     .fileName = fileNameOf(path).empty() ? path + kDictionaryPatterns : path,
                     .defaultExtension = kDictionaryExtension,
                     .filters = {{resourceText(textId::dictionaryFiles), kDictionaryPatterns},
                                 {resourceText(textId::allFiles), "*.*"}}},
                    path);
}

}  // namespace vr
