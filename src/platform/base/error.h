// How failures travel: engine functions answer codes, the platform layer throws by value.
#pragma once
#include <exception>
#include <string>

#include "platform/com/basics.h"

namespace vr {

// 0 is success; every other value is the id of its text. Ignoring one is a compile error.
struct [[nodiscard]] ErrorCode {
  uint32_t value = 0;
  constexpr ErrorCode(uint32_t v = 0) : value(v) {}
  constexpr explicit operator bool() const { return value != 0; }
  constexpr bool operator==(const ErrorCode&) const = default;
};

// Thrown by value, caught by reference; nobody deletes one. A full memory is std::bad_alloc.
struct CException : std::exception {
  const char* what() const noexcept override { return "platform exception"; }
};
struct CResourceException : CException {
  std::string place;  // "file:line: what is wrong"; empty for a missing resource
  explicit CResourceException(std::string p = {}) : place(std::move(p)) {}
  const char* what() const noexcept override { return place.c_str(); }
};
struct CNotSupportedException : CException {};
struct CUserException : CException {};  // the user was told already
struct CArchiveException : CException {
  enum Cause { none, genericException, readOnly, endOfFile, writeOnly, badIndex, badClass, badSchema };
  int cause;
  explicit CArchiveException(int c) : cause(c) {}
};
struct CFileException : CException {
  enum Cause {
    none,
    genericException,
    fileNotFound,
    badPath,
    tooManyOpenFiles,
    accessDenied,
    invalidFile,
    removeCurrentDir,
    directoryFull,
    badSeek,
    hardIO,
    sharingViolation,
    lockViolation,
    diskFull,
    endOfFile
  };
  int cause;
  int osError;
  std::string path;
  explicit CFileException(int c, std::string p = {}, int os = 0)
      : cause(c), osError(os), path(std::move(p)) {}
  static int causeOf(int osError);  // The cause that stands for an errno.
};
struct COleException : CException {
  HRESULT status;
  explicit COleException(HRESULT s) : status(s) {}
};
struct COleDispatchException : CException {  // becomes EXCEPINFO and IErrorInfo
  uint16_t code;
  std::string description, source, helpFile;
  uint32_t helpContext = 0;
  HRESULT status = hresult(0x80020009);  // DISP_E_EXCEPTION
  COleDispatchException(uint16_t c, std::string d) : code(c), description(std::move(d)) {}
};

}  // namespace vr
