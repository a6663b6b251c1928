// Internal to this folder: makes a document of another CAD system from the loaded model. If the
// request asks for "alternate" content, makes files in other formats instead.
#pragma once

struct dtarnFile;

int dtarnMixedCadPublish(dtarnFile* job);  // 0, or -1 after an error report
