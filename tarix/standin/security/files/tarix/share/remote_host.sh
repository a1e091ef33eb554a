# For the commands that reach other hosts. The files of HOST lie in /remote/HOST; a host without a folder cannot be
# reached. It takes any user, and any password unless the file /remote/HOST.password holds one.

# logIn HOST PASSWORD: sets $remote to the folder of the host.
logIn()
{
    case $1 in */* | . | ..) return 1 ;; esac
    remote="$MOX_ROOT/remote/$1"
    [ "$1" ] && [ -d "$remote" ] || return 1
    [ ! -f "$remote.password" ] || [ "$(cat "$remote.password")" = "$2" ]
}

# onRemote PATH: prints the local path of a file or folder of that host.
onRemote()
{
    case "/$1/" in */../*) return 1 ;; esac
    printf '%s\n' "$remote/$1"
}

fetchFile() { place=$(onRemote "$1") && cp "$place" "$2"; } # REMOTE LOCAL
sendFile() { place=$(onRemote "$2") && cp "$1" "$place"; }  # LOCAL REMOTE

unescaped() { printf '%s\n' "$1" | sed 's/\\\(.\)/\1/g'; }

# sshLogIn USER@[HOST]:PATH STRICT: also sets $path. If STRICT is not empty, the host has to be among the known ones.
sshLogIn()
{
    case $1 in \[*) return 1 ;; esac # the user would be a part of the host's name
    host=${1%%]*} host=${host##*[@\[]} path=
    case $1 in *]:*) path=$(unescaped "${1#*]:}") ;; esac
    [ -z "$2" ] || cut -d ' ' -f 1 "$MOX_ROOT/etc/tarix/ssh_known_hosts" | grep -qxF -- "$host" || return 1
    logIn "$host" "$([ -z "$MOX_ASKPASS" ] || "$SSH_ASKPASS" Password:)"
}
