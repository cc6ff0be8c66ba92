/*
 * Loads one file of user functions, lists what it offers and carries calls into it. BindEntries
 * runs during loading: it initializes the library and checks its version. ReadFunctions then joins
 * definitions, templates and examples into records that point back to this object, so they must
 * not outlive it. Calls whose results lie in the library's memory go through enter, and copy them
 * before it returns.
 */
#include "formula/ufl/library.h"

#include <algorithm>

#include "framework/base/error.h"
#include "framework/base/text.h"
#include "platform/base/stored_text.h"
#include "platform/base/text.h"

namespace vr {
namespace {

std::optional<std::vector<std::string>> readTexts(const UFTexts* list) {
  // A structure smaller than ours counts as a missing list, while a null array in a valid one
  // gives an empty list.
  if (!list || list->structSize < sizeof(UFTexts)) return {};
  std::vector<std::string> texts;
  for (const char* const* text = list->texts; text && *text; ++text) texts.push_back(fromCodePage(*text));
  return texts;
}

std::string nameInTemplate(std::string_view text) {
  const size_t bracket = text.find('(');
  // "Total(" gives "Total" and "NextTicket !" gives "NextTicket"; with neither mark the whole text
  // is the name.
  std::string name(text.substr(0, bracket == text.npos ? text.find('!') : bracket));
  QMString::TrimRightSpaces(name);
  return name;
}

}  // namespace

// Unloading cannot wait for the base destructor: by then the entries and the UnbindEntries
// override are gone.
FLUserFunctionLibrary::~FLUserFunctionLibrary() {
  if (IsLoaded()) static_cast<void>(Unload());
}

ErrorCode FLUserFunctionLibrary::BindEntries() {
  // Each form of these two pairs may be missing by itself, so the pairs are tested here.
  if (FindMissingEntry() || (!initialize_ && !initialize5_) || (!definitions_ && !definitions5_))
    return QMSetError(error::userFunctionEntryMissing, 0, GetFileName());
  if ((initialize5_ ? initialize5_(versionGiven_) : initialize_()) != UFOk)
    return QMSetError(error::userFunctionLibraryNotInitialized);
  takesMarkedTexts_ = marked_() == 1;
  const uint16_t version = version_();
  if (version == UFVersionOld || version == UFVersion5) return 0;
  // Initialization has already succeeded, so a refused version has to be ended before the error is
  // returned.
  terminate_();
  return QMSetError(error::userFunctionLibraryVersion);
}

ErrorCode FLUserFunctionLibrary::UnbindEntries() {
  terminate_();
  return 0;
}

// ---- What it offers

std::vector<UF5Definition> FLUserFunctionLibrary::GetFunctionDefs() {
  std::vector<UF5Definition> entries;
  if (definitions5_) {
    const UF5Definitions* list = definitions5_();
    for (auto* entry = list ? list->entries : nullptr; entry && entry->text; ++entry)
      entries.push_back(*entry);
  } else {
    const UFDefinitions* list = definitions_();
    // The older entries have no flags; printTime and keepsState become 0.
    for (auto* entry = list ? list->entries : nullptr; entry && entry->text; ++entry)
      entries.push_back({entry->text, entry->function, entry->resultSize});
  }
  return entries;
}

bool FLUserFunctionLibrary::ReadFunctions(std::vector<FLUserFunctionDef>& functions) {
  const auto examples = readTexts(examples_()), templates = readTexts(templates_());
  if (!examples || !templates) return false;
  std::vector<std::string> unpaired;  // the names of the templates that have an example
  // With 3 examples and 5 templates, only the first 3 templates can be paired.
  for (size_t i = 0; i < std::min(examples->size(), templates->size()); ++i)
    unpaired.push_back(nameInTemplate((*templates)[i]));

  for (const UF5Definition& entry : GetFunctionDefs()) {
    auto function = FLUserFunctionDef::Parse(fromCodePage(entry.text));
    if (!function || !entry.function) continue;
    const size_t place = size_t(std::ranges::find(unpaired, function->name) - unpaired.begin());
    if (place == unpaired.size()) continue;
    // A place is used once: a second definition of the same name needs a further template of that
    // name, or is passed over.
    unpaired[place].clear();
    function->needsPrintTime = entry.printTime;
    function->keepsState = entry.keepsState;
    function->library = this;
    function->function = entry.function;
    function->resultSize = entry.resultSize;
    function->templateText = (*templates)[place];
    function->example = (*examples)[place];
    functions.push_back(std::move(*function));
  }
  return true;
}

// ---- Calls. What a library hands out is copied before the server thread lets another call in.

template <class Call>
int32_t FLUserFunctionLibrary::enter(Call call) {
  int32_t code = UFOk;
  const auto run = [&] {
    code = call();
  };
  // If the call could not be run, code would still say UFOk, so the failure is told as
  // UFOutOfMemory.
  return Run(std::ref(run)) ? UFOutOfMemory : code;
}

int32_t FLUserFunctionLibrary::CallFunction(const FLUserFunctionDef& function, UFParameterBlock& block) {
  return enter([&] { return function.function(&block); });
}

// resultSize may be null in a definition; the caller has to check that first.
int32_t FLUserFunctionLibrary::CallResultSize(const FLUserFunctionDef& function, UFSizeQuery& query) {
  return enter([&] { return function.resultSize(&query); });
}

int32_t FLUserFunctionLibrary::SaveState(void* job, std::string& state) {
  state.clear();
  return enter([&] {
    const void* bytes = nullptr;
    uint32_t size = 0;
    const int32_t code = saveState_(job, &bytes, &size);
    // Without the entry the code is UFOk and bytes stays null, which leaves the state empty.
    if (code == UFOk && bytes) state.assign(static_cast<const char*>(bytes), size);
    return code;
  });
}

int32_t FLUserFunctionLibrary::RestoreState(void* job, std::string_view state) {
  return restoreState_(job, state.empty() ? nullptr : state.data());
}

std::string FLUserFunctionLibrary::ErrorRecovery(UFParameterBlock& block, int32_t code) {
  std::string message;
  // The code of enter is dropped: a failed run and a null text both give an empty message.
  enter([&] {
    if (const char* text = errorRecovery_(&block, code)) message = fromStoredText(text);
    return UFOk;
  });
  return message;
}

}  // namespace vr
