// Moves annotations whose texts stand one below the other closer together. Only programs outside
// the repository use this header.
#pragma once

struct dtarnFile;
struct dvfMarkup;

// Moves the texts of `lower` up towards those of `upper`. The distance that remains is just enough
// for the texts of `upper` and of the annotations that are attached to it. Does nothing when the
// texts are near enough already. Also does nothing unless both annotations lie in a plane and
// belong to the current model's structure node.
void dtarnMarkupTextStackBelow(const dtarnFile* job, const dvfMarkup* upper, dvfMarkup* lower);
