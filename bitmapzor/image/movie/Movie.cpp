/*
 * Finds the movie library's entry point once, and calls it at each request.
 */
#include "bitmapzor/image/movie/Movie.h"

#include "bitmapzor/image/io/ImageModule.h"

const CMovieLibrary* GetMovieLibrary() {
    static const auto entry =
        reinterpret_cast<const CMovieLibrary* (*)()>(FindInImageModule(L"avi-movies", "GetAviLibrary"));
    return entry ? entry() : nullptr;
}
