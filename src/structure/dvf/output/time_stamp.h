// Times in files, as 20261224173000: year, month, day, hour, minute, second.
#pragma once

#include <ctime>
#include <string>

std::string dvfTimeStampNow();                     // local
std::string dvfTimeStampFromTime(const tm& time);  // as it stands there
std::string dvfTimeStampOfFile(const char* path);  // its last change in UTC; "" without the file
