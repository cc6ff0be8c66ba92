// Attaches a dictionary or a query to a database, and lets the handles of its fields follow a new one.
#include <algorithm>

#include "database/access/opened_database.h"
#include "database/dictionary/document.h"
#include "database/documents/document_fields.h"
#include "database/documents/field_ref.h"
#include "framework/app/message.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {
namespace {

// The listener may release any handle, so each is looked at only when its turn comes.
void reportMissingFields(const DBOpenedDatabase& database, const std::vector<DBFieldHandle>& handles) {
  // Two null descriptions tell the listener that the column is missing. The listener is tested
  // anew for each handle too.
  for (const DBFieldHandle handle : handles)
    if (database.listener && database.fields.ObjectOf(handle))
      database.listener->OnColumnChanged(handle, nullptr, nullptr);
}

}  // namespace

// Must come before the database is read. A null document detaches the old one and leaves its id
// and the options as they were.
ErrorCode DBOpenedDatabase::SetDocument(DictDocument* attached) {
  if (read) return QMSetError(error::databaseAlreadyRead);
  document = attached;
  if (!document) return 0;
  documentId = document->GetID();
  // These two options are overwritten with each attached document, so a caller who wants other
  // settings must make them afterwards.
  options.convertDateTimeType = vrConvertDateTimeToDate;
  options.cartesianProduct = false;
  return 0;
}

// Missing fields are reported but are not a failure. The message comes before the listener is
// told, because the listener may release handles and DBTellOfMissingFields needs the object of
// each one.
ErrorCode DBOpenedDatabase::CheckDocumentFields() {
  if (!document) return 0;
  const std::vector<DBFieldHandle> missing = DBFindMissingFields(*this);
  if (!missing.empty() && options.morePrintEngineErrorMessages) DBTellOfMissingFields(*this, missing);
  reportMissingFields(*this, missing);
  return 0;
}

// Looks up each field's counterpart in the document attached now, so SetDocument has to come
// first.
ErrorCode DBOpenedDatabase::RemapDocumentFields() {
  if (!document) return 0;
  return DBRemapDocumentFields(
      *this, [&](const DBQueryObjectRef& reference) { return DBFindReplacementField(*document, reference); });
}

// Needs an attached document. Handles that no longer have an object are left out, so each one
// returned had its object at that moment.
std::vector<DBFieldHandle> DBFindMissingFields(const DBOpenedDatabase& database) {
  std::vector<DBFieldHandle> handles = database.fields.Handles();
  std::erase_if(handles, [&](DBFieldHandle handle) {
    const DBQueryObjectRef* reference = database.fields.ObjectOf(handle);
    return !reference || DBFindReplacementField(*database.document, *reference);
  });
  return handles;
}

// Every handle passed in must still have its object. With 23 missing fields the text names 20 and
// ends in "..."; with exactly 20 it has no dots. The answer is false only when the user cancels.
bool DBTellOfMissingFields(const DBOpenedDatabase& database, std::span<const DBFieldHandle> missing,
                           uint32_t buttons) {
  constexpr size_t kMostNames = 20;
  std::string text = QMFormatMessage(textId::dictionaryFieldsMissing, database.location).value_or("") + "\n";
  for (const DBFieldHandle handle : missing.first(std::min(missing.size(), kMostNames)))
    text += "\n" + database.fields.ObjectOf(handle)->Describe().fullName;
  if (missing.size() > kMostNames) text += "\n...";
  return QMMessageBox(nullptr, text, resourceText(textId::verifyDictionary), MB_ICONEXCLAMATION | buttons) !=
         IDCANCEL;
}

ErrorCode DBRemapDocumentFields(DBOpenedDatabase& database,
                                const std::function<DictField*(const DBQueryObjectRef&)>& find) {
  if (database.read) return QMSetError(error::databaseAlreadyRead);
  // Fields without a replacement are collected and reported only after the others have been
  // rebound.
  std::vector<DBFieldHandle> missing;
  for (const DBFieldHandle handle : database.fields.Handles()) {
    const DBQueryObjectRef* reference = database.fields.ObjectOf(handle);
    if (!reference) continue;
    DictField* replacement = find(*reference);
    if (!replacement) {
      missing.push_back(handle);
      continue;
    }
    // Described before Rebind, since afterwards the handle stands for the replacement and the old
    // description could no longer be had through it.
    const DBColumnInfo before = DBDescribeDocumentField(*reference);
    const DBColumnInfo now = DBDescribeDocumentField(*replacement);
    if (auto e = database.fields.Rebind(handle, *replacement)) return e;
    if (database.listener) database.listener->OnColumnChanged(handle, &before, &now);
  }
  reportMissingFields(database, missing);
  // A call without a handle ends the changes.
  if (database.listener) database.listener->OnColumnChanged(kNoFieldHandle, nullptr, nullptr);
  return 0;
}

}  // namespace vr
