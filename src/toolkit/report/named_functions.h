// This header has moved. Programs outside the repository may still include it from here.
#pragma once

#include "toolkit/services/named_functions.h"
