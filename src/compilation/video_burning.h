#pragma once

#include "authoring/movie_author.h"
#include "compilation/compilation.h"
#include "discrec/writejobs/burn_order.h"
#include "foundation/person.h"

#include <memory>

// Video discs: their films are encoded into a work folder first, whose files are then burned like others.

// Each film of the list becomes a title.
void SyncTitlesToAuthor(const DiscContent& content, LMovieManager& movie);

// Why no such disc can be made, before anything is. The person has been told then.
BurnErrorCode FindReasonNotToAuthor(LPerson& person, const DiscContent& content, BurnOrder& order);

// Makes the files of the disc, unless the author has them from the copy before.
bool IsAuthored(const LMovieAuthor& author);
BurnErrorCode AuthorVideoDisc(
    LPerson& person, const DiscContent& content, BurnOrder& order, const std::shared_ptr<LMovieAuthor>& author);

inline constexpr ReadyWork kEncodedFilms = {.caption = "Discard Films",
    .give_up = "Do you want to discard the encoded films? For another disc they have to be encoded again.",
    .is_kept = "The films need not be encoded again."};
