# Writes OUTPUT, the table behind standin/embedded.h, from FILES: standin/<family>/<folder>/<path on the switch>.
cmake_minimum_required(VERSION 3.25)

function(embed file folder path)
  if("${folder}${path}" IN_LIST seen)
    message(FATAL_ERROR "${file}: another family has ${path} already")
  endif()
  set(seen ${seen} ${folder}${path} PARENT_SCOPE)
  file(READ ${file} bytes HEX)
  string(REGEX REPLACE "(..)" "\\\\x\\1" bytes "${bytes}")
  set(rows "${rows}    {\"${folder}\", \"${path}\", \"${bytes}\"sv},\n" PARENT_SCOPE)
endfunction()

embed(../moxd/moxdaskpass commands /tarix/libexec/moxdaskpass)
foreach(file ${FILES})
  string(REGEX MATCH "^standin/[^/]+/([^/]+)(/.*)" whole ${file})
  embed(${file} ${CMAKE_MATCH_1} ${CMAKE_MATCH_2})
endforeach()

file(WRITE ${OUTPUT} "#include \"tarix/standin/embedded.h\"

using namespace std::literals;

constexpr tarix::EmbeddedFile files[] = {
${rows}};

std::span<const tarix::EmbeddedFile> tarix::embeddedFiles()
{
    return files;
}
")
