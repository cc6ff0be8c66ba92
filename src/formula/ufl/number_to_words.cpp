/*
 * Loads the library that spells amounts, once for the process, and passes amounts to it.
 * LoadNumberToWordsLibrary publishes the loaded object in an atomic pointer, which
 * FLTranslateNumberToWords reads without a lock; before that, translating gives nothing.
 */
#include "formula/ufl/number_to_words.h"

#include <cstdlib>

#include "framework/app/library.h"
#include "framework/app/lock.h"
#include "framework/base/error.h"
#include "platform/base/stored_text.h"

namespace vr {
namespace {

constexpr std::string_view kFileName = "VRXlat32.DLL";  // findLibrary looks for vrxlat32.so

class FLNumberToWordsLibrary final : public QMDLLModule {
 public:
  using QMDLLModule::QMDLLModule;
  LibraryEntry<char*(double amount, int32_t decimals)> Translate{*this, "TranslateNumberToWords", nullptr};

 private:
  ErrorCode BindEntries() override {
    return Translate ? 0 : QMSetError(error::userFunctionEntryMissing, 0, GetFileName());
  }
};

std::atomic<FLNumberToWordsLibrary*> ready;  // stays until the process ends

}  // namespace

ErrorCode LoadNumberToWordsLibrary() {
  if (ready) return 0;
  static QMCriticalSection loading;
  const QMConditionalLock lock(loading);
  // Another thread may have finished loading while this one waited for the lock.
  if (ready) return 0;

  const std::string path = findLibrary(kFileName);
  if (path.empty()) return QMSetError(error::userFunctionLibraryNotFound, 0, std::string(kFileName));
  auto library = std::make_unique<FLNumberToWordsLibrary>(path);
  if (auto e = library->Load()) {
    const QMErrorInfoPtr chain = QMMakeCurrentError(e);
    // A missing entry can arrive as the cause of a more general load error; it is made the current
    // error, so that callers get the code they can tell apart.
    return chain->cause().code() == error::userFunctionEntryMissing ? QMSetCurrentError(chain->cause()) : e;
  }
  // Set only after a successful load, so a failed attempt is repeated on the next call.
  ready = library.release();
  return 0;
}

std::optional<std::string> FLTranslateNumberToWords(double amount, int32_t decimals) {
  FLNumberToWordsLibrary* library = ready;
  // The text comes from malloc, so it is released with free, even if the conversion below throws.
  const std::unique_ptr<char, decltype(&std::free)> words(
      library ? library->Translate(amount, decimals) : nullptr, std::free);
  if (!words) return {};
  return fromStoredText(words.get());
}

}  // namespace vr
