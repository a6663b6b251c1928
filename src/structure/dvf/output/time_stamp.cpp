/*
 * Turns the clock's time or a file's last change into a text of digits, both through one
 * formatter.
 */
#include "structure/dvf/output/time_stamp.h"

#include <cstdio>

#include "platform/plat/file.h"

std::string dvfTimeStampNow() {
  const time_t now = time(nullptr);
  tm local = {};
  localtime_r(&now, &local);
  return dvfTimeStampFromTime(local);
}

std::string dvfTimeStampFromTime(const tm& time) {
  char stamp[80];  // enough even for fields that are out of range
  // tm counts years from 1900 and months from 0, so 126 and 11 become 202612.
  snprintf(stamp, sizeof stamp, "%04d%02d%02d%02d%02d%02d", time.tm_year + 1900, time.tm_mon + 1,
           time.tm_mday, time.tm_hour, time.tm_min, time.tm_sec);
  return stamp;
}

std::string dvfTimeStampOfFile(const char* path) {
  struct stat status = {};
  tm utc = {};
  if (!plat::Stat(path, &status) || !gmtime_r(&status.st_mtime, &utc)) return "";
  return dvfTimeStampFromTime(utc);
}
