/*
 * Lets the document tests reach into a saved report without the report's own code. changeStream
 * opens the compound file, finds a stream by the beginning of its name, passes the bytes through a
 * function and commits the result. The other helpers read a storage, describe a saved file, look
 * for a cause inside an error and prepare a dialog's answer.
 */
#pragma once
#include <doctest/doctest.h>

#include "platform/window/script.h"
#include "support/folder.h"
#include "support/saved_report.h"

namespace vr {

inline ComPtr<IStorage> storageOf(const std::string& path) {
  ComPtr<IStorage> storage;
  REQUIRE(StgOpenStorage(path, STGM_SHARE_DENY_NONE | STGM_TRANSACTED | STGM_READ, storage) == S_OK);
  return storage;
}

// Without bytes the stream goes.
inline void changeStream(const std::string& path, std::string_view beginning,
                         const std::function<std::optional<std::string>(std::string)>& change) {
  ComPtr<IStorage> storage;
  REQUIRE(StgOpenStorage(path, QMDoc::kEditMode, storage) == S_OK);
  const std::string name = streamNamed(*storage, beginning);
  if (const std::optional<std::string> bytes = change(bytesOfStream(*storage, name)))
    replaceStream(*storage, name, *bytes);
  else
    REQUIRE(storage->DestroyElement(name) == S_OK);
  REQUIRE(storage->Commit(0) == S_OK);
}

inline std::string describeFile(const std::string& path) {
  return FiledReport::open(path)->describe();
}

inline bool failedWith(ErrorCode code, ErrorCode cause) {
  // A zero code stands for success and gives false before any lookup.
  return code && QMMakeCurrentError(code)->HasCode(cause);
}

inline void answerReadAll(int button) {
  DialogScript::answer("read all the data", button);
}

}  // namespace vr
