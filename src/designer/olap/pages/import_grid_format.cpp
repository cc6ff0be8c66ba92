/*
 * Reads a grid layout through a separately installed library and applies it to the expert's data.
 * The work has two phases: GridFormatReader collects an ImportedGrid that holds no objects of the
 * library, then takeLayout matches it with the dimensions of the current grid. takeLayout builds
 * its result in local lists and stores them at the end, so an error in either phase leaves the
 * data as it was. A dimension or slice that cannot be converted is skipped, while a failing count
 * or item request ends the import.
 */
#include "designer/olap/pages/import_grid_format.h"

#include <algorithm>
#include <iterator>

#include "designer/olap/pages/import_library_api.h"
#include "framework/app/library.h"
#include "framework/app/message.h"
#include "olap/cubes/slice_condition.h"
#include "platform/base/text.h"
#include "platform/com/bstr.h"
#include "platform/window/file_dialog.h"
#include "platform/window/wait_cursor.h"
#include "report/definition/report_definition.h"
#include "text_ids.h"

namespace vr {
namespace {

class ImpQRVLibrary : public QMDLLModule {
 public:
  ImpQRVLibrary() : QMDLLModule(kImportLibrary) {}

  HRESULT CreateObject(ComPtr<IImportedLayout>& layout) {
    return create_(IImportedLayout::iid, layout.outVoid());
  }
  // Gives the library's text back to it.
  std::string TakeText(char* owned) {
    // Null counts as an empty text and is not handed back. Any other text is converted into a
    // string of our own before the library frees it, as its memory must not be used or released by
    // other means.
    if (!owned) return {};
    std::string text = fromCodePage(owned);
    free_(owned);
    return text;
  }

 private:
  // One missing entry makes the whole library unusable, and the error carries its file name.
  ErrorCode BindEntries() override {
    return FindMissingEntry() ? QMSetError(error::libraryLoadFailed, 0, GetFileName()) : 0;
  }

  LibraryEntry<HRESULT(const GUID&, void**)> create_{*this, "ImpQRVCreateObject", E_FAIL};
  LibraryEntry<int32_t(char*)> free_{*this, "ImpQRVFreeString", 0};
};

// What the library's failures are called here.
ErrorCode importError(HRESULT status) {
  // Both ends of a range belong to it: 0x80040502 lies within the second row and means
  // importInvalidFormat. A status outside the table, such as 0x8004050A, becomes
  // importUnknownError. So does a success code, which callers pass when the library reports
  // success but gives no object.
  constexpr struct {
    uint32_t first, last;
    ErrorCode code;
  } kCodes[] = {
      {0x80040500, 0x80040500, error::importOpenFailed},
      {0x80040501, 0x80040503, error::importInvalidFormat},
      {0x80040504, 0x80040504, error::notSupported},
      {0x80040505, 0x80040506, error::importInvalidFormat},
      {0x80040507, 0x80040507, error::notSupported},
      {0x80040508, 0x80040508, error::importInvalidFormat},
      {0x80040509, 0x80040509, error::notSupported},
      {0x80040510, 0x80040510, error::notSupported},
      {uint32_t(E_INVALIDARG), uint32_t(E_INVALIDARG), error::notSupported},
      {uint32_t(E_OUTOFMEMORY), uint32_t(E_OUTOFMEMORY), error::memoryFull},
  };
  // Failure codes are negative as HRESULT, so they are compared unsigned, like the table.
  for (const auto& [first, last, code] : kCodes)
    if (uint32_t(status) >= first && uint32_t(status) <= last) return QMSetError(code);
  return QMSetError(error::importUnknownError);
}

// ---- Reading

struct ImportedSlice {
  std::string dimension, member;
};
// What Read has gathered. The members of slices are unique names, and nothing in here depends on
// the library being loaded.
struct ImportedGrid {
  PerAxis<RDOlapSelectionList> dimensions;
  std::vector<ImportedSlice> slices;
};

class GridFormatReader {
 public:
  explicit GridFormatReader(RDOlapCubeInfo& cube) : cube_(cube) {}
  ErrorCode Read(const std::string& path, ImportedGrid&);

 private:
  using Layout = IImportedLayout;
  // Takes each item that can be converted.
  template <class Item, class Convert>
  ErrorCode readAll(Layout&, HRESULT (Layout::*count)(int32_t*), HRESULT (Layout::*get)(int32_t, Item**),
                    Convert&&);
  // Finds the cube's dimension by the name that the item's method gives.
  template <class Item>
  ErrorCode findDimension(Item&, HRESULT (Item::*getName)(char**), std::string& name,
                          ComPtr<IOlapDimension>&);
  ErrorCode convertDimension(IImportedDimension&, Ref<RDOlapDimensionSelection>&);
  ErrorCode readMembers(IImportedMembers&, RDOlapDimensionSelection&);
  ErrorCode convertSlice(IImportedSlice&, ImportedSlice&);

  ImpQRVLibrary library_;  // outlives its objects
  RDOlapCubeInfo& cube_;
};

ErrorCode GridFormatReader::Read(const std::string& path, ImportedGrid& grid) {
  ComPtr<Layout> layout;
  HRESULT h = library_.CreateObject(layout);
  if (succeeded(h)) h = layout->Open(path.c_str());
  if (failed(h)) return importError(h);
  // Makes the converter for one axis, bound to the list it fills. Its error goes no further: the
  // dimension is left out and reading continues with the next.
  const auto addTo = [this](RDOlapSelectionList& list) {
    return [this, &list](IImportedDimension& item) {
      Ref<RDOlapDimensionSelection> selection;
      if (!convertDimension(item, selection)) list.push_back(std::move(selection));
    };
  };
  if (auto e = readAll(*layout, &Layout::GetRowCount, &Layout::GetRow, addTo(grid.dimensions.rows))) return e;
  if (auto e = readAll(*layout, &Layout::GetColumnCount, &Layout::GetColumn, addTo(grid.dimensions.columns)))
    return e;
  return readAll(*layout, &Layout::GetSliceCount, &Layout::GetSlice, [&](IImportedSlice& item) {
    ImportedSlice slice;
    if (!convertSlice(item, slice)) grid.slices.push_back(std::move(slice));
  });
}

// Errors of the library in counting or fetching stop the loop. What convert makes of an item is
// its own affair, so a skipped item does not show in the result.
template <class Item, class Convert>
ErrorCode GridFormatReader::readAll(Layout& layout, HRESULT (Layout::*count)(int32_t*),
                                    HRESULT (Layout::*get)(int32_t, Item**), Convert&& convert) {
  int32_t items = 0;
  if (const HRESULT h = (layout.*count)(&items); failed(h)) return importError(h);
  for (int32_t i = 0; i < items; ++i) {
    ComPtr<Item> item;
    if (const HRESULT h = (layout.*get)(i, item.out()); failed(h) || !item) return importError(h);
    convert(*item);
  }
  return 0;
}

template <class Item>
ErrorCode GridFormatReader::findDimension(Item& item, HRESULT (Item::*getName)(char**), std::string& name,
                                          ComPtr<IOlapDimension>& dimension) {
  char* text = nullptr;
  // The name is taken over before the cube is asked, so the library gets its text back even when
  // the cube lacks the dimension.
  if (const HRESULT h = (item.*getName)(&text); failed(h)) return importError(h);
  name = library_.TakeText(text);
  return cube_.FindDimension(name, dimension);
}

ErrorCode GridFormatReader::convertDimension(IImportedDimension& item,
                                             Ref<RDOlapDimensionSelection>& selection) {
  std::string name;
  ComPtr<IOlapDimension> dimension;
  if (auto e = findDimension(item, &IImportedDimension::GetName, name, dimension)) return e;
  int16_t mode = 0;
  ComPtr<IImportedMembers> members;
  HRESULT h = item.GetMode(&mode);
  // The library resolves the members against the cube's own dimension, which therefore has to be
  // found first.
  if (succeeded(h)) h = item.GetMembers(dimension.get(), members.out());
  if (failed(h) || !members) return importError(h);
  selection = makeRef<RDOlapDimensionSelection>(name);
  selection->mode = uint16_t(mode);
  // The selection already exists if reading the members fails. The caller must go by the error
  // code and drop it, not test whether it is set.
  return readMembers(*members, *selection);
}

ErrorCode GridFormatReader::readMembers(IImportedMembers& members, RDOlapDimensionSelection& selection) {
  constexpr int32_t kBatch = 256;
  ComPtr<IImportedMemberEnumerator> all;
  HRESULT h = members.GetEnumerator(all.out());
  if (succeeded(h) && all) h = all->Reset();
  if (failed(h) || !all) return importError(h);
  // Starting with a full batch gets the loop going, and a batch that is not full ends it. 300
  // members arrive as 256 and 44; 512 need a third call that brings 0.
  for (int32_t fetched = kBatch; fetched == kBatch;) {
    // Cleared for each batch, so an entry that the library leaves out is null, which TakeText
    // turns into an empty name that is then skipped.
    char* names[kBatch] = {};
    int16_t relations[kBatch] = {};
    h = all->Next(kBatch, names, relations, &fetched);
    // The count comes from the library and bounds the loop over the two arrays, so it is checked
    // before use.
    if (failed(h) || fetched < 0 || fetched > kBatch) return importError(h);
    ErrorCode failure = 0;
    for (int32_t i = 0; i < fetched; ++i)  // Each text goes back, also after a failure.
      if (std::string name = library_.TakeText(names[i]); !failure && !name.empty())
        failure = selection.AddMember(std::move(name), relations[i]);
    if (failure) return failure;
  }
  return 0;
}

ErrorCode GridFormatReader::convertSlice(IImportedSlice& item, ImportedSlice& slice) {
  ComPtr<IOlapDimension> dimension;
  if (auto e = findDimension(item, &IImportedSlice::GetDimensionName, slice.dimension, dimension)) return e;
  ComPtr<IOlapMember> member;
  // The member is looked up in the cube's dimension, and its unique name is what remains once the
  // library's objects are gone.
  if (const HRESULT h = item.GetMember(dimension.get(), member.out()); failed(h) || !member)
    return importError(h);
  Bstr name;
  if (failed(member->GetUniqueName(name.out()))) return QMSetError(error::fieldNamesFailed);
  slice.member = name.text();
  return 0;
}

// ---- Taking it over

ErrorCode takeLayout(OLAPGridExpertData& data, const ImportedGrid& imported) {
  OlapGridChoice& choice = data.choice();
  // Noted now because FollowSlices needs the old names after choice.slices has been replaced.
  std::vector<std::string> slicedBefore;
  for (const auto& slice : choice.slices) slicedBefore.push_back(slice->GetDimensionName());

  // Every dimension becomes a slice first. Those that the file has on rows or columns then leave the slices.
  RDOlapGridQualifyDimConditionList slices = CopySlices(choice.slices);
  for (Axis axis : kAxes)
    for (const auto& selection : choice.dimensions[axis]) {
      // The dimensions now on rows and columns join the copied slices, so the list covers the
      // whole current grid and the file can move any of them.
      RDOlapGridQualifyDimCondition::Kept slice;
      if (auto e = RDOlapGridQualifyDimCondition::CreateFromDescription(data.report().GetFieldManager(),
                                                                        *data.GetCube(), *selection, slice))
        return e;
      slices.push_back(std::move(slice));
    }
  PerAxis<RDOlapSelectionList> dimensions;
  for (Axis axis : kAxes)
    for (const auto& selection : imported.dimensions[axis]) {
      const auto slice =
          std::ranges::find(slices, selection->dimension, &RDOlapGridQualifyDimCondition::GetDimensionName);
      // Either the grid does not have this dimension or an earlier entry of the file has already
      // taken its slice. A dimension named twice thus stays where it was met first.
      if (slice == slices.end()) continue;
      // The slice supplies the dimension field here, so it may be erased only afterwards.
      if (auto e = selection->UpdateGenerations(*(*slice)->GetDimensionField())) return e;
      dimensions[axis].push_back(selection);
      slices.erase(slice);
    }
  // A slice of the file whose dimension went to rows or columns finds nothing here and is ignored.
  // Slices that the file does not mention keep the member they have.
  for (const auto& [dimension, member] : imported.slices)
    if (RDOlapGridQualifyDimCondition* slice = FindSlice(slices, dimension)) slice->SetMemberName(member);

  // No step from here on returns an error, which is why the data is first changed at this point.
  // FollowSlices comes last, as it has to see the new slices.
  data.SetDimensions(std::move(dimensions));
  choice.slices = std::move(slices);
  data.FollowSlices(slicedBefore);
  return 0;
}

}  // namespace

bool CanImportOLAPGridFormat() {
  return !findLibrary(kImportLibrary).empty();
}

ErrorCode ImportOLAPGridFormat(CWnd* parent, OLAPGridExpertData& data, std::string& path) {
  // Works on a copy, so the caller's path changes only after a successful import.
  std::string file = path;
  if (file.empty()) {
    CFileDialog dialog(true, {}, {}, OFN_FILEMUSTEXIST, resourceText(textId::olapGridFormatFilter), parent);
    dialog.title = resourceText(textId::importOlapGridFormat);
    if (dialog.DoModal() != IDOK) return QMSetError(error::userCancelled);
    file = dialog.GetPathName();
  }
  // Set up after the file dialog, so the user does not see it while choosing.
  const CWaitCursor wait;
  const QMErrorInfoPtr earlier = QMGetCurrentError();
  ImportedGrid imported;
  // The reader, and the library with it, lives just for this call. takeLayout works with what was
  // copied out.
  if (auto e = GridFormatReader(*data.GetCube()).Read(file, imported)) return e;
  if (auto e = takeLayout(data, imported)) return e;
  static_cast<void>(QMSetCurrentError(earlier));  // What could not be converted is no failure.
  path = std::move(file);
  return 0;
}

}  // namespace vr
