// Roots whose files are edited for hours, beside programs that know nothing of sharing modes: those write
// into an open file, or put another one in its place.
#pragma once
#include "platform/storage/storage.h"

namespace vr {

// Like StgOpenStorage, but the root reads a copy, so it keeps what it was opened with. Only of a large file,
// which takes long to copy, it reads the file itself.
HRESULT StgOpenToEdit(const std::string& path, uint32_t mode, ComPtr<IStorage>& out);

// A new root without a file, which StgCommitAs will write to that path. What it holds until then needs room
// only on one of two disks: that for scratch files, or the path's.
HRESULT StgCreateToCommitAs(const std::string& path, uint32_t mode, ComPtr<IStorage>& out);

// Before a save into the root's own file, by the path of that. A root that could only be opened for reading,
// because others had the file, takes it for writing once they have closed it. With STGC_ONLYIFCURRENT it
// answers STG_E_NOTCURRENT if somebody has changed the file, but not removed it, since the root was opened or
// committed; also if a link in the path leads to another file now.
HRESULT StgTakeFile(IStorage& root, const std::string& path, uint32_t flags);

}  // namespace vr
