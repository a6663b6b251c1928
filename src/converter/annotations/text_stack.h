// Annotations whose texts stand below each other.
#pragma once

struct dtarnFile;
struct dvfMarkup;

// Moves the texts of `lower` up until only the texts of `upper` and its child annotations fit in
// between. Does nothing when they are near enough already. Both markups must be planar and belong
// to the current model's node, otherwise nothing happens.
void dtarnMarkupTextStackBelow(const dtarnFile* job, const dvfMarkup* upper, dvfMarkup* lower);
