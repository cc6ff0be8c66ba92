// A JPEG file as a camera writes it that was not held upright.
#pragma once
#include <string>

inline std::string turnedPhoto(const std::string& jpeg, int orientation, bool highByteFirst = true) {
  using namespace std::literals;
  const std::string exif =
      highByteFirst
          ? "Exif\0\0MM\0*\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0"s + char(orientation) + "\0\0"s
          : "Exif\0\0II*\0\x08\0\0\0\x01\0\x12\x01\x03\0\x01\0\0\0"s + char(orientation) + "\0\0\0"s;
  return jpeg.substr(0, 2) + "\xFF\xE1\0"s + char(exif.size() + 2) + exif + jpeg.substr(2);
}
