/*
 * Helpers that throw on a failed status, so that tests can nest calls, and that render a storage
 * tree as one line of text. Reading and rendering open the elements exclusively and release them
 * before they return, so an element that a test still holds open makes them throw. Rendering by
 * path opens the file afresh and so shows what has reached the file, not what an open root still
 * holds back.
 */
#include "contents.h"

#include <unistd.h>

#include <cstdio>

#include "platform/base/error.h"
#include "platform/storage/data_file.h"

namespace vr {

void expect(HRESULT status) {
  if (failed(status)) throw COleException(status);
}

void put(IStorage& storage, std::string_view name, std::string_view bytes) {
  ComPtr<IStream> stream;
  expect(storage.CreateStream(name, kCreate, stream));
  expect(stream->Write(bytes.data(), uint32_t(bytes.size())));
}

std::string get(IStorage& storage, std::string_view name) {
  ComPtr<IStream> stream;
  expect(storage.OpenStream(name, STGM_READ | STGM_SHARE_EXCLUSIVE, stream));
  StorageStat stat;
  expect(stream->Stat(stat));
  std::string bytes(size_t(stat.size), 0);
  uint32_t got = 0;
  expect(stream->Read(bytes.data(), uint32_t(bytes.size()), &got));
  bytes.resize(got);
  return bytes;
}

ComPtr<IStorage> folder(IStorage& storage, std::string_view name, uint32_t mode) {
  ComPtr<IStorage> result;
  HRESULT status = storage.OpenStorage(name, mode, result);
  // Only a missing element is created; another failure, such as STG_E_ACCESSDENIED for one already
  // open, is thrown.
  expect(status == STG_E_FILENOTFOUND ? storage.CreateStorage(name, mode, result) : status);
  return result;
}

ComPtr<IStorage> openFile(const std::string& path, uint32_t mode) {
  ComPtr<IStorage> root;
  expect(StgOpenStorage(path, mode, root));
  return root;
}

ComPtr<IStorage> createFile(const std::string& path, uint32_t mode) {
  ComPtr<IStorage> root;
  expect(StgCreateDocfile(path, mode, root));
  return root;
}

std::string contents(IStorage& storage) {
  std::vector<StorageStat> elements;
  expect(storage.Elements(elements));
  std::string text;
  for (StorageStat& e : elements) {
    if (!text.empty()) text += ' ';
    text += e.name;
    if (e.isStorage) {
      text += '{' + contents(*folder(storage, e.name, STGM_READ | STGM_SHARE_EXCLUSIVE)) + '}';
      continue;
    }
    std::string bytes = get(storage, e.name);
    // A run needs more than 20 equal bytes: 5000 times x becomes 5000*x, but 20 times x is spelled
    // out.
    bool isRun = bytes.size() > 20 && bytes.find_first_not_of(bytes[0]) == bytes.npos;
    text += '=' + (isRun ? std::to_string(bytes.size()) + '*' + bytes[0] : bytes);
  }
  return text;
}

std::string contentsOf(const std::string& path) {
  try {
    return contents(*openFile(path, kView));
  } catch (const COleException& e) {
    // Eight hex digits and the closing zero fit; a missing file gives 80030002.
    char text[16];
    snprintf(text, sizeof text, "%08X", uint32_t(e.status));
    return text;
  }
}

}  // namespace vr
