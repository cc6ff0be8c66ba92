// A file on a disk that is soon full, and that remembers the lengths that it was given.
#pragma once
#include "framework/base/error.h"
#include "framework/files/memory_file.h"

struct LimitedFile : vr::QMMemFile {
  explicit LimitedFile(uint64_t room = UINT64_MAX) : room(room) {}
  vr::ErrorCode Write(const void* bytes, size_t count) override {
    uint64_t position = 0;
    if (auto e = GetPosition(position)) return e;
    return position + count > room ? vr::QMSetError(vr::error::diskFull) : QMMemFile::Write(bytes, count);
  }
  vr::ErrorCode SetLength(uint64_t length) override {
    lengths.push_back(length);
    return length > room ? vr::QMSetError(vr::error::diskFull) : QMMemFile::SetLength(length);
  }
  vr::CFile& GetMFCFile() override { return QMFileBase::GetMFCFile(); }  // archives come through here too
  uint64_t room;
  std::vector<uint64_t> lengths;
};
