// The command that administers the switch's SSH client. What it knows lies in files of the switch.
#pragma once

namespace tarix {

// Answers sshutil calls with a shell script that keeps the known hosts in one file below
// $MOX_ROOT. The last case picks the function; show and delete run through forEach, which splits
// the comma-separated list, strips the brackets of "[host]" and returns 1 if a host has no entry.
// IFS is unset inside its loop so that read splits at blanks again, and set -f keeps the unquoted
// list from matching file names. add copies a row of servers only if the fourth argument equals
// one whole field, then replaces the old entry. forget filters into a second file and renames it
// over the first.
constexpr char sshutil[] = R"sh(
known="$MOX_ROOT/etc/tarix/ssh_known_hosts"
mkdir -p "${known%/*}" && touch "$known" || exit 1
set -f

# The servers that the switch can reach: name, type of the host key, the key, its fingerprints.
servers()
{
    cat <<'END'
192.0.2.30 ssh-ed25519 AAAAC3NzaC1lZDI1NTE5AAAAIB6Ik1bxM8E0YraPl5zMTvdoucgrs6vKPMVkTjvRkCvO MD5:f4:a4:44:2b:55:11:2f:a9:4c:c6:8b:c7:c6:90:89:93 SHA1:64meN6kZk8NP0hiEmkVYdGC9538 SHA256:tgWhiaJ7VRxapZgKm3diaK6BMgoOiT2dLgquspU1hIQ SHA384:wcx6cxn2gKVVjjoRA8o2/HEyr6zXYyq1ntqgQDiuVwiRiIXUnV/5V7NkTjY9GMYt SHA512:P6BW/A2o1ynsCQJdm+T8XwoUvp9N5vNImwqX1RqYqIKnzOIy0zBY3+EqyU3a+FqMKNzyJnVlR1CzKAlQUH5eMA
storage.example ecdsa-sha2-nistp256 AAAAE2VjZHNhLXNoYTItbmlzdHAyNTYAAAAIbmlzdHAyNTYAAABBBDzZyWzaATsl9AqOdcrsGVGTVIwDL4aWTWxAoWXs1A0Mdn8Ogjt48GzM1Kgjeg0CIoghULglv8gUnHhiNApYrJw= MD5:66:ea:60:e8:bb:3b:08:2f:b0:82:60:c8:30:c8:83:50 SHA1:EYfaq/myAHJqCtID2Ega5XMM+2U SHA256:6e94RhLkqHR7/UdVKm83Hlb57dXYeNC3UWNTz6OxjXY SHA384:n1J6IaYKoiMAoIPLanSrmiyDrWDbE/iiARgl2GczIMZFCUO6NGdhyfoTeZIrBgKL SHA512:v+Cu9duKvi0ZHGs+Zsel9Ug6WUOtVITpBUFlnCaVU3RVm3xcjAZ6HqLVNqt6PhAQvgJvbvq6BTkQQDHMR2tqmA
END
}

entriesOf()
{
    while read -r name values; do
        [ "$name" != "$1" ] || echo "$name $values"
    done
}

forget()
{
    while read -r name values; do
        [ "$name" = "$1" ] || echo "$name $values"
    done <"$known" >"$known.new" && mv "$known.new" "$known"
}

add()
{
    found=$(servers | entriesOf "$1")
    case "$found " in
    ' ') echo "Host $1 cannot be reached." ;;
    *" $2 "*) forget "$1" && echo "$found" >>"$known" && echo "Known host $1 added successfully." && return ;;
    *) echo "Host $1 has another fingerprint." ;;
    esac
    return 1
}

# Runs a function for each host of a list.
forEach()
{
    status=0
    IFS=,
    for host in $2; do
        unset IFS
        case $host in
        \[*\]) host=${host#?} host=${host%?} ;;
        esac
        if [ "$(entriesOf "$host" <"$known")" ]; then
            $1 "$host"
        else
            echo "Known host $host does not exist."
            status=1
        fi
    done
    return $status
}
show() { entriesOf "$1" <"$known"; }
delete() { forget "$1" && echo "Known host $1 deleted successfully."; }

case "$1 $2" in
'showknownhost -all') cat "$known" ;;
'delknownhost -all') : >"$known" && echo 'All known hosts deleted successfully.' ;;
showknownhost\ *) forEach show "$2" ;;
delknownhost\ *) forEach delete "$2" ;;
addknownhost\ *) add "$2" "$4" ;;
*) echo "Invalid option $1" && exit 1 ;;
esac
)sh";

} // namespace tarix
